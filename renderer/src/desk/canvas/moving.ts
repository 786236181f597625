// Tells the window that things on the desk move: it then leaves out what is dear to draw over them, such as the blur of the sidebar.
const moving = new Set<string>()

export function markMoving(what: 'view' | 'widgets', on: boolean) {
  if (on) moving.add(what)
  else moving.delete(what)
  document.documentElement.classList.toggle('zv-desk-moving', moving.size > 0)
}
