/** An agent of a mixture, or a node of a pattern, with its type. */
export type t = { readonly id: number; readonly type: number };
