declare const parts: unique symbol;

/**
 * Markup that ships with the build. `Parts` has the types of the elements that it names by `data-vn`. Text from
 * outside is never markup: it is inserted as text.
 */
export type Markup<Parts> = string & { readonly [parts]: Parts };

/** The named elements of a frame. */
export type PartsOf<Frame> = Frame extends Markup<infer Parts> ? Parts : never;
