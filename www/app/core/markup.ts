declare const parts: unique symbol;

/**
 * Markup that ships with the build; `Parts` types the elements that its `data-vn` names give.
 * No other text is one: what comes from outside goes in as text.
 */
export type Markup<Parts> = string & { readonly [parts]: Parts };

/** The named elements of a frame. */
export type PartsOf<Frame> = Frame extends Markup<infer Parts> ? Parts : never;
