// One file or one link on a desk.
import { type DragEvent, type KeyboardEvent, useEffect, useRef, useState } from 'react'
import { FILE_DRAG_TYPE, parseFileDragPayload } from '../../../../shared/interchange/fileDrag.ts'
import { MAX_SYNCED_FILE_BYTES } from '../../../../shared/records/file.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { sizeLabel, useStoredFileStore } from '../../files/index.ts'
import { spotOfGrown } from '../../lib/deskGeometry/newWidget.ts'
import { SiteIcon } from '../../lib/icons/SiteIcon.tsx'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { join } from '../../lib/kit/join.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import type { WidgetBodyProps } from '../../lib/widgetBodies.ts'
import { isEditableTarget } from '../../lib/widgetFrame/bodyHelpers.ts'
import { useOuterFrame, usePresentation } from '../../lib/widgetFrame/surroundings.ts'
import { WidgetBodyFrame } from '../../lib/widgetFrame/WidgetBodyFrame.tsx'
import { FilePreview } from './FilePreview.tsx'
import { asWebAddress, hostOf, pictureFit, readFileContent } from './fileContent.ts'
import styles from './files.module.css'
import { useArrival } from './useArrival.ts'

/**
 * Shows what the widget's content string stands for: nothing yet, a web link, or the id of a
 * stored file. The empty view takes a drop, a chosen file or a typed link and writes it through
 * the widget store; the changed widget then comes back as a prop and another view takes over. A
 * stored file first goes by its arrival state, which decides between a notice and the preview. A
 * picture in a newly filled widget may also set the widget's size, once.
 */
const save = (widget: Widget, content: string, title: string) => useWidgetStore.getState().update(widget.id, { content, title })

export default function FileWidget({ widget, inline }: WidgetBodyProps) {
  const content = readFileContent(widget.content)
  // Null for links and empty widgets, which skips both the store lookup and the loading below.
  const id = content.kind === 'stored' ? content.id : null
  const file = useStoredFileStore(({ files }) => (id ? files[id] : undefined))
  const outer = useOuterFrame()
  // The content held at mount. If it differs later, the file was put in while the widget was on
  // show, and it counts as new however old the widget is. Otherwise only a widget made less than
  // 30 seconds ago does.
  const [first] = useState(widget.content)
  // One that was there before keeps the size it has been given.
  const isNew = widget.content !== first || Date.now() - widget.createdAt < 30_000
  useEffect(() => {
    if (id) void useStoredFileStore.getState().ensureLoaded(id)
  }, [id])
  // All three labels are worked out whatever the kind, so the address may only be read after
  // checking that there is one.
  const label = { empty: 'File', link: content.kind === 'link' ? hostOf(content.address) : '', stored: file?.originalName ?? 'File' }
  return (
    <WidgetBodyFrame widget={widget} label={label[content.kind]} inline={inline} flush={content.kind !== 'empty'}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the same menu opens from the header by keyboard */}
      <div className={styles.body} onContextMenu={(event) => !isEditableTarget(event.target) && outer?.openMenu(event)}>
        {content.kind === 'empty' && <EmptyFile widget={widget} />}
        {content.kind === 'link' && <Link widget={widget} address={content.address} />}
        {id && <Stored key={id} widget={widget} fileId={id} isNew={isNew} />}
      </div>
    </WidgetBodyFrame>
  )
}

/**
 * The caller keys this by file id, so putting another file into the same widget starts again with
 * its own fresh flag.
 */
function Stored({ widget, fileId, isNew }: { widget: Widget; fileId: string; isNew: boolean }) {
  const file = useStoredFileStore(({ files }) => files[fileId])
  const { surface, editable } = usePresentation()
  // Only the value of isNew at mount counts. It is a ref because the load handler must see the
  // latest value, and changing it needs no new render.
  const fresh = useRef(isNew)
  const arrival = useArrival(fileId)
  if (arrival === 'on its way' || arrival === 'stays') {
    // Whoever added it has given it its size.
    fresh.current = false
    // An empty original name falls through to the widget's title as well, which ?? would not do.
    return <Elsewhere name={file?.originalName || widget.title} isComing={arrival === 'on its way'} />
  }
  // Runs when a picture has loaded and gives the widget the size that pictureFit works out for it.
  function fit(width: number, height: number) {
    const size = pictureFit(width, height)
    // These checks come before the flag is cleared, so a load off the desk or in a view that
    // cannot be edited does not use up the one fitting.
    if (!size || !fresh.current || surface !== 'desk' || !editable) return
    // Cleared before the update, so a later load of the same picture cannot undo a size chosen by
    // hand since.
    fresh.current = false
    const { update, widgets, activeWidgetId, focusOn } = useWidgetStore.getState()
    // The widget may have been moved while its picture loaded, so its place is read from the store
    // now. The prop serves only if the store does not list it.
    const now = widgets.find(({ id }) => id === widget.id) ?? widget
    if (now.width === size.width && now.height === size.height) return
    const spot = spotOfGrown(now, size)
    // Size and spot go in one update, so the widget is never stored with its new size at its old
    // place.
    void update(widget.id, { ...size, ...spot }, { record: false })
    // Stepping aside it may have left the view of whoever has just chosen it.
    if (activeWidgetId === widget.id && (spot.x !== now.x || spot.y !== now.y)) focusOn(widget.id)
  }
  return (
    <>
      <FilePreview fileId={fileId} file={file} onOpen={() => void useStoredFileStore.getState().openLocal(fileId)} onSize={fit} />
      {file && file.sizeBytes > MAX_SYNCED_FILE_BYTES && (
        <p className={styles.banner}>Over {sizeLabel(MAX_SYNCED_FILE_BYTES)} — stays on this device</p>
      )}
    </>
  )
}

function Elsewhere({ name, isComing }: { name: string; isComing: boolean }) {
  return (
    <div className={styles.coming} role="status">
      <SymbolIcon name={isComing ? 'downloading' : 'cloud_off'} size={28} />
      {name && <strong>{name}</strong>}
      <small>
        {isComing
          ? 'On its way'
          : `Stays with whoever added it. Files over ${sizeLabel(MAX_SYNCED_FILE_BYTES)}, programs and web pages are never passed on.`}
      </small>
    </div>
  )
}

/**
 * A title made only of spaces counts as none, and the host then stands in for it.
 */
function Link({ widget, address }: { widget: Widget; address: string }) {
  const host = hostOf(address)
  const open = () => void useStoredFileStore.getState().openExternal(address)
  return (
    <button type="button" className={styles.link} title={`Open ${address} in browser`} onClick={open}>
      <SiteIcon address={address} size={28} />
      <strong>{widget.title.trim() || host}</strong>
      <small>{host}</small>
      <span>Open in browser</span>
    </button>
  )
}

/**
 * Each of the three ways in ends in save. Once the new content is in the store, the parent no
 * longer renders this view.
 */
function EmptyFile({ widget }: { widget: Widget }) {
  const { editable } = usePresentation()
  const [over, setOver] = useState(false)
  const [error, setError] = useState<string | null>(null)
  const [typed, setTyped] = useState('')
  // This return has to stay below the hooks, since React needs the same hooks in the same order
  // whether or not the widget can be edited.
  if (!editable) return <p className={styles.message}>No file</p>

  async function drop(event: DragEvent) {
    // Keeps the browser from opening what was dropped, and the next line keeps handlers further
    // out from taking the same drop again.
    event.preventDefault()
    event.stopPropagation()
    setOver(false)
    // What is read here is gone after the first wait.
    const { dataTransfer } = event
    // A drag of the app's own comes first, even if it carries text or files too. After it comes a
    // web address, and last a file from outside.
    const dragged = parseFileDragPayload(dataTransfer.getData(FILE_DRAG_TYPE))
    // getData gives an empty string for a type that is not there, which is why || leads on to the
    // plain text.
    const text = (dataTransfer.getData('text/uri-list') || dataTransfer.getData('text/plain')).trim()
    const [first] = dataTransfer.files
    if (dragged.ok) {
      const [ref, ...more] = dragged.payload.refs
      // Exactly one reference, and to a file, is taken. With two, more holds one entry and the
      // notice is shown instead, as it is for a reference of another kind.
      if (ref?.kind === 'file' && !more.length) return save(widget, ref.entryId, ref.name)
      return showNotice({ text: 'An empty file work widget takes one file. Drop the rest on the desk.', icon: 'info' }, 8000)
    }
    if (/^https?:\/\//i.test(text)) return save(widget, text, hostOf(text))
    if (!first) return
    try {
      // The bytes are stored before the widget points to them. If storing fails, save is never
      // reached and the widget stays empty.
      const stored = await useStoredFileStore.getState().ingestBlob(first, first.name)
      await save(widget, stored.id, first.name)
    } catch {
      showNotice({ text: `“${first.name}” could not be stored.`, icon: 'warning' }, 8000)
    }
  }
  async function choose() {
    setError(null)
    try {
      // No file in the result leaves the widget as it was and shows no error.
      const file = await useStoredFileStore.getState().pickAndIngest({ title: 'Choose a file' })
      if (file) await save(widget, file.id, file.originalName)
    } catch (fault) {
      console.error('[file-widget]', fault)
      // The fixed sentence covers both a thrown value that is no Error and an Error whose message
      // is empty.
      setError((fault instanceof Error && fault.message) || 'Could not attach that file.')
    }
  }
  const add = () => {
    // Enter reaches this too, and the disabled state of the button does not hold it back, so blank
    // text is turned away here.
    if (!typed.trim()) return
    const address = asWebAddress(typed)
    setTyped('')
    void save(widget, address, hostOf(address))
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the button chooses a file by keyboard
    <div
      className={join(styles.empty, over && styles.over)}
      onDragOver={(event) => {
        // An element only accepts a drop if the default of dragover is prevented.
        event.preventDefault()
        event.stopPropagation()
        setOver(true)
      }}
      onDragLeave={() => setOver(false)}
      onDrop={(event) => void drop(event)}
    >
      <SymbolIcon name="upload_file" size={28} />
      <strong>Drop a file or paste a link</strong>
      <Button small onClick={() => void choose()}>
        Choose file…
      </Button>
      {error && <p role="alert">{error}</p>}
      <div className={styles.address}>
        <input
          type="url"
          className="zv-field"
          aria-label="Link"
          placeholder="https://drive.example.com/…"
          value={typed}
          onChange={(event) => setTyped(event.target.value)}
          onKeyDown={(event: KeyboardEvent) => event.key === 'Enter' && add()}
        />
        <Button small disabled={!typed.trim()} onClick={add}>
          Add
        </Button>
      </div>
      <small>Local file or any cloud link</small>
    </div>
  )
}
