// Where an editor stands on the page. It fills its frame, so that a press anywhere in it leads to the text.
import type { Editor } from '@tiptap/core'
import { type RefObject, useLayoutEffect, useRef } from 'react'
import styles from '../text.module.css'
import { takeOfferedFiles } from './insertIntoEditor.ts'

/** `scroller` gets the part of the frame that scrolls. */
export function TextArea({ editor, scroller }: { editor: Editor; scroller?: RefObject<HTMLElement | null> }) {
  const area = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    const own = area.current
    if (!own) return
    // Made apart from the page: there it would have everything laid out just to look for the caret.
    const apart = document.createElement('div')
    editor.mount(apart)
    own.append(...apart.childNodes)
    const forget = takeOfferedFiles(editor)
    return () => {
      forget()
      editor.unmount()
    }
  }, [editor])
  useLayoutEffect(() => {
    if (scroller) scroller.current = area.current?.parentElement ?? null
  }, [scroller])
  return <div ref={area} className={styles.writing} />
}
