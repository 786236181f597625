/** The papers a sticky can have; the first one unless the user chooses. */
export const STICKY_COLOURS = ['#fef08a', '#fecaca', '#bfdbfe', '#bbf7d0', '#e9d5ff'] as const

/** From this width on, its line has room for all buttons. */
export const ROOMY_STICKY = 240
