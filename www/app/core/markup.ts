/** Markup that ships with the build; `Parts` types the elements that its `data-vn` names give. */
export type Markup<Parts> = string & { readonly __parts?: Parts };
