import { useState } from 'react'
import { isForeign, siteOf } from '../../lib/heldPictures/heldPictures.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { pageAddress } from '../../lib/link/pageAddress.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { recordUndo } from '../../lib/undo/undo.ts'
import type { WidgetBodyProps } from '../../lib/widgetBodies.ts'
import { fileAddressOf } from '../../lib/widgetFrame/fileAddress.ts'
import { usePresentation } from '../../lib/widgetFrame/surroundings.ts'
import { WidgetBodyFrame } from '../../lib/widgetFrame/WidgetBodyFrame.tsx'
import { AddressForm, addressTitle } from './AddressForm.tsx'
import styles from './tools.module.css'

export default function VideoWidget({ widget, inline }: WidgetBodyProps) {
  const { editable } = usePresentation()
  const [changing, setChanging] = useState(false)
  /** The film on another server that the user has asked for. */
  const [wanted, setWanted] = useState('')
  const isHeld = isForeign(widget.content) && wanted !== widget.content
  const load = (content: string) => {
    setChanging(false)
    setWanted(content)
    if (content === widget.content) return
    const put = (film: { content: string; title: string }) => useWidgetStore.getState().update(widget.id, film, { record: false })
    const [before, after] = [
      { content: widget.content, title: widget.title },
      { content, title: addressTitle(content) },
    ]
    recordUndo({ label: 'Change the film', undo: () => put(before), redo: () => put(after) })
    void put(after)
  }
  return (
    <WidgetBodyFrame widget={widget} label="Video" inline={inline} flush>
      {editable && (changing || !widget.content.trim()) ? (
        <AddressForm label="Video URL" placeholder="https://…/video.mp4" address={widget.content} onLoad={load} />
      ) : (
        <figure className={styles.picture}>
          {isHeld ? (
            <Button icon="play_arrow" data-tip={widget.content} onClick={() => setWanted(widget.content)}>
              Load the film from {siteOf(widget.content)}
            </Button>
          ) : (
            // biome-ignore lint/a11y/useMediaCaption: a film from elsewhere has the words it has
            <video src={pageAddress(fileAddressOf(widget.content))} controls preload="metadata" />
          )}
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
