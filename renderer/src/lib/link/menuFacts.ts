// What a right-click fell on, as far as the core's menu for text and pictures wants to know.

const typed = 'input:not([type=button], [type=checkbox], [type=radio], [type=submit], [type=file], [type=range], [type=color]), textarea'

export function describeClick(event: MouseEvent) {
  const path = event.composedPath().filter((node) => node instanceof Element)
  const media = path.find((node) => node instanceof HTMLMediaElement || node instanceof HTMLImageElement)
  const field = path.find((node) => node.matches(typed)) as HTMLInputElement | undefined
  const rich = path.some((node) => node instanceof HTMLElement && node.isContentEditable)
  const editable = rich || Boolean(field && !field.readOnly && !field.disabled)
  const secret = field?.type === 'password'
  const selection = secret
    ? ''
    : field && field.selectionStart !== null
      ? field.value.slice(field.selectionStart, field.selectionEnd ?? 0)
      : String(getSelection() ?? '')
  const holdsPicture = rich && !field && selection === '' && getSelection()?.isCollapsed === false
  const isSelected = selection !== '' || holdsPicture
  return {
    x: event.clientX,
    y: event.clientY,
    selection: selection.slice(0, 20_000),
    editable,
    link: path.find((node) => node instanceof HTMLAnchorElement)?.href ?? '',
    source: media ? media.currentSrc || media.src : '',
    media: !media ? 'none' : media instanceof HTMLImageElement ? 'image' : media instanceof HTMLVideoElement ? 'video' : 'audio',
    can: { cut: editable && isSelected, copy: isSelected, paste: editable, selectAll: true },
    misspelled: '',
    suggestions: [],
    frame: null,
  }
}
