// What the rest of the window has to know of the live web pages on the open desk.
let kept: () => boolean = () => false
/** Whether sites would lose their pages if the desk's elements went. */
export const hasDeskPages = (): boolean => kept()
export function provideDeskPages(has: () => boolean) {
  kept = has
}
