/** Boards have ids that begin with this, followed by their path. */
export const BOARD_MODEL = '@fit-'
/** So have the pieces of a previewed case. */
export const CASE_MODEL = '@case-'
