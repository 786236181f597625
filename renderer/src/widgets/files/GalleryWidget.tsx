// Pictures side by side. They are copies, so the originals may go.
import { type ClipboardEvent, type DragEvent, useEffect, useRef, useState } from 'react'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { pageAddress } from '../../lib/link/pageAddress.ts'
import { FILES_OFFERED, filesOfEvent } from '../../lib/services/pastedFiles.ts'
import type { WidgetBodyProps } from '../../lib/widgetBodies.ts'
import { isEditableTarget } from '../../lib/widgetFrame/bodyHelpers.ts'
import { usePresentation } from '../../lib/widgetFrame/surroundings.ts'
import { WidgetBodyFrame } from '../../lib/widgetFrame/WidgetBodyFrame.tsx'
import styles from './files.module.css'
import { addPictures, isPicture } from './gallery.ts'
import { readGallery } from './galleryContent.ts'

/**
 * Shows the pictures whose ids are read from the widget's content as tiles, and one of them large
 * after a click. New pictures come by drop, by paste or by an event that offers files, and all
 * three ways end in addPictures. The ids are read again at each render, so the tiles follow the
 * stored widget and no list of them is kept here. The ways in are only connected while the widget
 * can be edited.
 */
export default function GalleryWidget({ widget, inline }: WidgetBodyProps) {
  const pictures = readGallery(widget.content)
  const { editable } = usePresentation()
  const body = useRef<HTMLDivElement>(null)
  const [over, setOver] = useState(false)
  // The id of the picture shown large, or null for none.
  const [open, setOpen] = useState<string | null>(null)
  // The listener below stays attached while the widget changes. Through this ref it adds to the
  // widget as it is now, not as it was when the listener was attached.
  const current = useRef(widget)
  current.current = widget

  useEffect(() => {
    // Listens on the surrounding element that carries the widget id, if there is one, so that
    // files offered to the frame outside the body are heard too.
    const element = body.current?.closest('[data-widget-id]') ?? body.current
    if (!element || !editable) return
    const take = (event: Event) => {
      const offered = filesOfEvent(event)
      // An event without files is left alone, and so is one aimed at a field that is being written
      // in.
      if (!offered || isEditableTarget(event.target)) return
      // The offered bytes are made into File objects, so that addPictures gets the same kind of
      // input as from a drop or a paste.
      const files = offered.map(({ name, mimeType, bytes }) => new File([bytes as BlobPart], name, { type: mimeType }))
      // One picture among the files is enough to claim the event. With none in it, its default is
      // left to stand.
      if (files.some(isPicture)) event.preventDefault()
      void addPictures(current.current, files)
    }
    element.addEventListener(FILES_OFFERED, take)
    return () => element.removeEventListener(FILES_OFFERED, take)
  }, [editable])

  const drag = {
    onDragOver(event: DragEvent) {
      // Other drags, such as text, go on to whatever lies behind. The types are asked because the
      // browser does not reveal the files themselves until the drop.
      if (!event.dataTransfer.types.includes('Files')) return
      event.preventDefault()
      event.stopPropagation()
      setOver(true)
    },
    onDragLeave: () => setOver(false),
    onDrop(event: DragEvent) {
      setOver(false)
      const files = [...event.dataTransfer.files]
      // A drop without files is neither cancelled nor stopped, so elements further out can still
      // handle it.
      if (!files.length) return
      event.preventDefault()
      event.stopPropagation()
      void addPictures(widget, files)
    },
    onPaste(event: ClipboardEvent) {
      // Pictures are sorted out first here, so pasting text or other files goes its usual way.
      // From a mixed paste only the pictures are taken.
      const files = [...event.clipboardData.files].filter(isPicture)
      if (!files.length) return
      event.preventDefault()
      event.stopPropagation()
      void addPictures(widget, files)
    },
  }
  return (
    <WidgetBodyFrame widget={widget} label={pictures.length ? `gallery · ${pictures.length}` : 'gallery'} inline={inline} flush>
      <section
        ref={body}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: what is pasted goes where the focus is
        tabIndex={0}
        aria-label="Pictures"
        className={join(styles.gallery, over && styles.over)}
        onKeyDown={(event) => {
          // Escape is used up only while a picture is shown large. Otherwise it keeps its meaning
          // for the elements outside.
          if (!open || event.key !== 'Escape') return
          event.preventDefault()
          setOpen(null)
        }}
        {...(editable ? drag : {})}
      >
        {!pictures.length && (
          <div className={styles.empty}>
            <SymbolIcon name="photo_library" size={28} />
            <strong>Drop pictures here</strong>
            <small>They are copied into this workspace, so the gallery keeps working when the original moves.</small>
          </div>
        )}
        {pictures.length > 0 && (
          <div className={styles.tiles}>
            {pictures.map((id, at) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: the same picture may be in it twice
              <button key={`${id} ${at}`} type="button" aria-label={`Picture ${at + 1}`} onClick={() => setOpen(id)}>
                <img src={pageAddress(`zv-file://${id}`)} alt="" loading="lazy" draggable={false} />
              </button>
            ))}
          </div>
        )}
        {open && (
          // biome-ignore lint/a11y/noStaticElementInteractions: the button beside it closes it by keyboard
          // biome-ignore lint/a11y/useKeyWithClickEvents: the same
          <div className={styles.lightBox} onClick={() => setOpen(null)}>
            <img src={pageAddress(`zv-file://${open}`)} alt="" />
            <IconButton icon="close" label="Close" className={styles.close} onClick={() => setOpen(null)} />
          </div>
        )}
      </section>
    </WidgetBodyFrame>
  )
}
