// Who draws the widget in full view. The desk does, until a view with more to offer takes it over at the start of the page.
let isTaken = false

export const isFullViewTaken = () => isTaken
export function takeOverFullView() {
  isTaken = true
}
