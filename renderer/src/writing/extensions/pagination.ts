// Lays a running text out on pages: room is put in wherever a page ends. The document itself does not change.
import { type Editor, Extension } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import { DecorationSet } from '@tiptap/pm/view'
import { keepsLayout, layoutPageBreaks, type PaginationSettings } from './pageBreaks.ts'

const settingsOf = new WeakMap<Editor, PaginationSettings>()
const triggers = new WeakMap<Editor, () => void>()
const key = new PluginKey<DecorationSet>('pagePagination')

export function getPaginationSettings(editor: Editor): PaginationSettings {
  let settings = settingsOf.get(editor)
  if (!settings) {
    settings = { enabled: false, pageContentPx: 0, gapPx: 0, mTop: 0, mBottom: 0, onPages: null }
    settingsOf.set(editor, settings)
  }
  return settings
}

export function setPaginationSettings(editor: Editor, patch: Partial<PaginationSettings>) {
  Object.assign(getPaginationSettings(editor), patch)
  triggers.get(editor)?.()
}

export const pagePagination = Extension.create({
  name: 'pagePagination',
  addProseMirrorPlugins() {
    const { editor } = this
    return [
      new Plugin<DecorationSet>({
        key,
        state: {
          init: () => DecorationSet.empty,
          apply: (transaction, set) =>
            (transaction.getMeta(key) as DecorationSet | undefined) ?? set.map(transaction.mapping, transaction.doc),
        },
        props: { decorations: (state) => key.getState(state) },
        view(view) {
          let frame = 0
          let signature = 'off'
          let laid: { doc: Node; heights: readonly number[] } | null = null
          const run = () => {
            frame = 0
            if (view.isDestroyed || !view.dom.isConnected) return
            const settings = getPaginationSettings(editor)
            try {
              if (laid && keepsLayout(view, laid.doc, laid.heights)) {
                laid.doc = view.state.doc
                return
              }
              const layout = layoutPageBreaks(view, settings)
              laid = { doc: view.state.doc, heights: layout.heights }
              settings.onPages?.(layout.pages)
              if (layout.signature === signature) return
              signature = layout.signature
              const set = DecorationSet.create(view.state.doc, layout.decorations)
              view.dispatch(view.state.tr.setMeta(key, set).setMeta('addToHistory', false))
            } catch {
              // The text was changing under the measurement; the next frame measures again.
            }
          }
          const afterKey = () => {
            cancelAnimationFrame(frame)
            frame = requestAnimationFrame(run)
          }
          const trigger = () => {
            laid = null
            afterKey()
          }
          triggers.set(editor, trigger)
          const observer = new ResizeObserver(trigger)
          observer.observe(view.dom)
          trigger()
          return {
            update: (_view, before) => {
              if (before.doc !== view.state.doc) afterKey()
              else if (key.getState(before) !== key.getState(view.state)) trigger()
            },
            destroy() {
              cancelAnimationFrame(frame)
              observer.disconnect()
              triggers.delete(editor)
            },
          }
        },
      }),
    ]
  },
})
