// One picture. A linked one is copied into Files, so that it stays when the site goes.
import { type KeyboardEvent, useState } from 'react'
import { HeldPicture } from '../../lib/heldPictures/HeldPicture.tsx'
import { fetchPicture, isForeign } from '../../lib/heldPictures/heldPictures.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { showNotice } from '../../lib/notice/notices.ts'
import { useWidgetStore, widgetById } from '../../lib/stores/widgets.ts'
import { recordUndo } from '../../lib/undo/undo.ts'
import type { WidgetBodyProps } from '../../lib/widgetBodies.ts'
import { fileAddressOf } from '../../lib/widgetFrame/fileAddress.ts'
import { usePresentation } from '../../lib/widgetFrame/surroundings.ts'
import { WidgetBodyFrame } from '../../lib/widgetFrame/WidgetBodyFrame.tsx'
import { useImageInsertTarget } from '../kit/insertTargets.ts'
import { AddressForm, addressTitle } from './AddressForm.tsx'
import { copyPicture } from './picture.ts'
import styles from './tools.module.css'

export default function ImageWidget({ widget, inline }: WidgetBodyProps) {
  const { id, content, title } = widget
  const { editable } = usePresentation()
  const target = useImageInsertTarget(widget)
  const [changing, setChanging] = useState(false)
  const put = (change: { content: string; title?: string }) => useWidgetStore.getState().update(id, change, { record: false })

  /** Another picture may have been chosen meanwhile. */
  const keep = (wanted: string, stored: string) => {
    if (editable && (widgetById(id)?.content ?? content) === wanted) void put({ content: stored })
  }

  async function change(address: string) {
    setChanging(false)
    if (address === content) return
    const before = { content, title }
    let after = { content: address, title: addressTitle(address) }
    await put(after)
    if (isForeign(address)) void fetchPicture(address).then((stored) => stored && keep(address, stored))
    recordUndo({
      label: 'Change the picture',
      undo: () => {
        // By now it may lie in Files.
        const now = widgetById(id)
        if (now) after = { content: now.content, title: now.title }
        return put(before)
      },
      redo: () => put(after),
    })
  }
  const address = fileAddressOf(content)
  const copy = (event: KeyboardEvent) => {
    if (event.target !== event.currentTarget || event.altKey || !(event.metaKey || event.ctrlKey) || event.key !== 'c') return
    event.preventDefault()
    copyPicture(address).catch((error: unknown) =>
      showNotice({ text: (error instanceof Error && error.message) || 'The picture could not be copied.', icon: 'error' }, 8000),
    )
  }
  return (
    <WidgetBodyFrame widget={widget} label="Image" inline={inline} flush insertTarget={editable ? target : null}>
      {editable && (changing || !content.trim()) ? (
        <AddressForm label="Image URL" placeholder="https://…/image.png" address={content} onLoad={(next) => void change(next)} />
      ) : (
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the picture is copied from here by keyboard
        <figure className={styles.picture} tabIndex={0} onKeyDown={copy}>
          {address && <HeldPicture src={address} alt={title} onFetched={(stored) => keep(content, stored)} />}
          {editable && (
            <Button small title="Change URL" onClick={() => setChanging(true)}>
              edit
            </Button>
          )}
        </figure>
      )}
    </WidgetBodyFrame>
  )
}
