// The keyboard in Files: it stays with the list while one folder gives way to the next, and undoes what was done here.
import { type FocusEvent, type KeyboardEvent, type RefObject, useEffect, useLayoutEffect, useRef } from 'react'
import { filesUndoKeyIntent } from './menus.ts'
import { useFilesViewStore } from './store/filesView.ts'

/** For what holds the list, or an empty folder's words in its place. */
export function useListFocus(onUp: () => void) {
  const own = useRef<HTMLDivElement>(null)
  const isHere = useRef(false)
  // A list that is taken away takes the focus with it, and nobody is told.
  useLayoutEffect(() => {
    const area = own.current
    const { activeElement } = document
    if (!isHere.current || !area || (activeElement !== document.body && activeElement !== area)) return
    const list = area.querySelector<HTMLElement>('[role=grid]') ?? area
    if (list !== activeElement) list.focus()
  })
  return {
    ref: own,
    tabIndex: -1,
    onFocus: () => {
      isHere.current = true
    },
    onBlur: ({ currentTarget, relatedTarget }: FocusEvent) => {
      isHere.current = currentTarget.contains(relatedTarget)
    },
    onKeyDown: (event: KeyboardEvent) => {
      if (event.target !== event.currentTarget || (event.key !== 'Backspace' && event.key !== 'ArrowLeft')) return
      event.preventDefault()
      event.stopPropagation()
      onUp()
    },
  }
}

/**
 * The Tab key reaches the panel after everything else: whoever opens it by the keyboard is led into it, and back when they close it there.
 */
export function useOpenedByKey(root: RefObject<HTMLElement | null>) {
  useLayoutEffect(() => {
    const own = root.current
    const opener = document.activeElement
    if (!(opener instanceof HTMLElement) || !opener.matches('nav button:focus-visible')) return
    own?.querySelector('input')?.focus()
    return () => {
      // The panel is still there, and the focus is lost with it.
      if (own?.contains(document.activeElement)) queueMicrotask(() => opener.focus())
    }
  }, [root])
}

export function useUndoKeys(root: RefObject<HTMLElement | null>, fullScreen: boolean) {
  useEffect(() => {
    const onKey = (event: globalThis.KeyboardEvent) => {
      const intent = filesUndoKeyIntent(event, { root: root.current, focused: document.activeElement, fullScreen })
      if (!intent) return
      event.preventDefault()
      void useFilesViewStore.getState()[intent]()
    }
    document.addEventListener('keydown', onKey)
    return () => document.removeEventListener('keydown', onKey)
  }, [root, fullScreen])
}
