/**
 * The `mode` of a browser widget whose address an outside program chose. An address can carry words of the workspace away, so the page
 * waits until the user opens it.
 */
export const WAITS_TO_BE_OPENED = 'waits'
