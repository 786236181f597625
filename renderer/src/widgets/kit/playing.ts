/** Whether a film or sound plays in that widget: such a body must not be taken off the page when the desk is scrolled. */
export function isPlaying(widgetId: string): boolean {
  const frame = document.querySelector(`[data-canvas-world] [data-widget-id="${CSS.escape(widgetId)}"]`)
  return [...(frame?.querySelectorAll<HTMLMediaElement>('video, audio') ?? [])].some((media) => !media.paused && !media.ended)
}
