// Puts widgets or text on the clipboard.
import type { Widget } from '../../../../shared/records/widget.ts'
import { takenAlong } from '../../lib/deskGeometry/sections.ts'
import { flushDrafts } from '../../lib/drafts.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { type CopiedWidget, WIDGETS_TYPE, writeCopiedWidgets } from '../../lib/pastePayload/copiedWidgets.ts'
import { useWidgetStore, widgetById } from '../../lib/stores/widgets.ts'
import { widgetDisplayTitle } from '../../lib/widgetFrame/lookups.ts'
import { placeOf } from '../frame/places.ts'
import { copyOfWidget, namedCopyOfWidget, textOfWidget } from './widgetText.ts'

export const copyText = (text: string) => write({ 'text/plain': text })

export async function copyWidgets(given: readonly Widget[]) {
  await flushDrafts()
  const widgets = given.flatMap(({ id }) => widgetById(id) ?? [])
  const { copied, texts } = describeWidgets(widgets)
  if (!copied.length) return
  const payload = writeCopiedWidgets(copied, texts)
  const formsOf = (copies: readonly { text: string; html: string }[]) => ({
    'text/plain': copies.map(({ text }, at) => text || widgetDisplayTitle(widgets[at] as Widget)).join('\n\n'),
    // Half of it would stand for the whole.
    ...(copies.every(({ html }) => html) && { 'text/html': copies.map(({ html }) => html).join('') }),
    [WIDGETS_TYPE]: payload,
  })
  const copies = widgets.map(copyOfWidget)
  // Asked before a cut takes them away.
  const names = Promise.all(widgets.map((widget) => namedCopyOfWidget(widget).catch(() => null)))
  // At once: the next key may be the one that pastes.
  if (!(await write(formsOf(copies)))) return
  const [first] = widgets
  const name = widgets.length === 1 && first ? `“${widgetDisplayTitle(first)}”` : `${widgets.length} work widgets`
  showNotice({ text: `Copied ${name}`, icon: 'content_copy' }, 2500)
  void completeCopy(async () => {
    const named = await names
    return named.some(Boolean) ? formsOf(copies.map((copy, at) => named[at] ?? copy)) : null
  })
}

/** Writes what had to be asked for over the same copy, unless something else was copied meanwhile. */
async function completeCopy(read: () => Promise<Record<string, string> | null>) {
  let isLast = true
  const another = () => {
    isLast = false
  }
  addEventListener('copy', another, true)
  addEventListener('cut', another, true)
  const forms = await read()
  removeEventListener('copy', another, true)
  removeEventListener('cut', another, true)
  if (forms && isLast) await write(forms)
}

/** Places count from the upper left corner of them all. */
function describeWidgets(chosen: readonly Widget[]): { copied: CopiedWidget[]; texts: string[] } {
  const { loose, within } = takenAlong(chosen, useWidgetStore.getState().widgets)
  const places = loose.map((widget) => placeOf(widget.id) ?? { ...widget, x: 0, y: 0 })
  const left = Math.min(...places.map(({ x }) => x))
  const top = Math.min(...places.map(({ y }) => y))
  const describeOne = (widget: Widget, x: number, y: number): CopiedWidget => {
    const { id, kind, title, content, color, width, height, status, mode, sourceAppId, layout, livingQuery, livingPaused } = widget
    const own = { id, kind, title, content, color, width, height, status, mode, sourceAppId, layout, livingQuery, livingPaused }
    const section = loose.findIndex((other) => other.id === widget.parentSectionId)
    return { ...own, x: Math.round(x), y: Math.round(y), section: section < 0 ? null : section }
  }
  const copied = loose.map((widget, index) => describeOne(widget, (places[index]?.x ?? 0) - left, (places[index]?.y ?? 0) - top))
  const children = within.map((child) => describeOne(child, child.x, child.y))
  return { copied: [...copied, ...children], texts: [...loose, ...within].map(textOfWidget) }
}

/** Private types can only be written while the browser copies, so it is told to copy and given these forms instead of its own. */
async function write(forms: Record<string, string>): Promise<boolean> {
  const enable = (event: Event) => event.preventDefault()
  const fill = (event: ClipboardEvent) => {
    for (const [type, text] of Object.entries(forms)) event.clipboardData?.setData(type, text)
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  addEventListener('beforecopy', enable, true)
  addEventListener('copy', fill, true)
  try {
    if (document.execCommand('copy')) return true
    await navigator.clipboard.writeText(forms['text/plain'] ?? '')
    return true
  } catch {
    showNotice({ text: 'The clipboard could not be written. Please try again.', icon: 'warning' }, 6000)
    return false
  } finally {
    removeEventListener('beforecopy', enable, true)
    removeEventListener('copy', fill, true)
  }
}
