// The dialogs of a deck: starter slides, the crop of a picture, the sheet behind a chart, and what keeps others from understanding it.
import { type CSSProperties, lazy, type PointerEvent, Suspense, useEffect, useId, useMemo, useState } from 'react'
import type { DocumentMeta } from '../../../../shared/records/document.ts'
import { parseRange } from '../../../../shared/sheets/address.ts'
import { checkDeckAccessibility } from '../../../../shared/slides/accessibility.ts'
import { heightOfCropped } from '../../../../shared/slides/paint.ts'
import { STARTER_SLIDES } from '../../../../shared/slides/starters.ts'
import type { ChartSheetLink, Crop, ImageElement, Slide } from '../../../../shared/slides/types.ts'
import { type EditorCommand, KeyboardShortcutsDialog } from '../../editorKit/index.ts'
import { patchElement, placeWidget, SlideView } from '../../elements/index.ts'
import { api } from '../../lib/api/index.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { Check } from '../../lib/kit/Check.tsx'
import { Dialog } from '../../lib/kit/Dialog.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { pageAddress } from '../../lib/link/pageAddress.ts'
import { fileAddressOf } from '../../lib/widgetFrame/fileAddress.ts'
import { AiSlidesDialog } from '../ai/AiSlidesDialog.tsx'
import { applyChartLink } from './chartLink.ts'
import styles from './editor.module.css'
import { slideOf, useSlides, useSlidesSession, useTheme } from './session.ts'
import { addSlideFromTemplate } from './slideList.ts'

const WidgetPicker = lazy(async () => ({ default: (await import('../../files/index.ts')).WorkWidgetPickerDialog }))

const SHORTCUTS = ['undo', 'redo', 'dup', 'find', 'find-replace', 'group', 'ungroup', 'bold', 'italic', 'underline']

export function SlidesDialogs({ commands }: { commands: ReadonlyMap<string, EditorCommand> }) {
  const session = useSlidesSession()
  const open = useSlides((state) => state.dialog)
  const element = useSlides((state) => slideOf(state)?.elements.find(({ id }) => id === state.dialog?.elementId))
  const close = () => session.closeDialog()
  const isOpen = !!open
  useEffect(() => {
    if (!isOpen) return
    // Only once the dialog is gone: it keeps the keys inside, and gives them back to the button that called it.
    return () => session.focus()
  }, [isOpen, session])
  switch (open?.id) {
    case 'templates':
      return (
        <TemplateGallery
          onClose={close}
          onPick={(id) => {
            close()
            addSlideFromTemplate(session, id)
          }}
        />
      )
    case 'crop':
      return (
        element?.type === 'image' && (
          <CropDialog
            element={element}
            onClose={close}
            onApply={(crop) => {
              close()
              patchElement(session, element.id, { crop, h: heightOfCropped(element, crop) ?? element.h })
            }}
          />
        )
      )
    case 'chart-link':
      return (
        element?.type === 'chart' && (
          <ChartLinkDialog
            current={element.source}
            onClose={close}
            onApply={(link, title) => void applyChartLink(session, element.id, link, title)}
          />
        )
      )
    case 'accessibility':
      return <AccessibilityDialog onClose={close} />
    case 'widget':
      return (
        <Suspense>
          <WidgetPicker
            onClose={close}
            onPick={(widgetId) => {
              close()
              void placeWidget(session, widgetId)
            }}
          />
        </Suspense>
      )
    case 'ai':
      return <AiSlidesDialog onClose={close} />
    case 'shortcuts':
      return <KeyboardShortcutsDialog commands={SHORTCUTS.flatMap((id) => commands.get(`sl-${id}`) ?? [])} onClose={close} />
    default:
      return null
  }
}

export function TemplateGallery({ onPick, onClose }: { onPick: (id: string) => void; onClose: () => void }) {
  const theme = useTheme()
  const slides = useMemo(
    () =>
      STARTER_SLIDES.map((starter) => ({
        starter,
        slide: {
          id: `preview-${starter.id}`,
          notes: '',
          elements: starter.build(theme),
          background: { type: 'solid', color: theme.background },
          schemaVersion: 2,
        } satisfies Slide,
      })),
    [theme],
  )
  return (
    <Dialog
      title="Pick a starter slide"
      width={790}
      corner={<IconButton icon="close" label="Close" onClick={onClose} />}
      testId="slides-templates"
      onClose={onClose}
    >
      <div className={styles.gallery}>
        {slides.map(({ starter: { id, name, description }, slide }) => (
          <button key={id} type="button" data-testid={`slides-template-${id}`} onClick={() => onPick(id)}>
            <SlideView slide={slide} theme={theme} width={232} />
            <strong>{name}</strong>
            <small>{description}</small>
          </button>
        ))}
      </div>
    </Dialog>
  )
}

const MOST = { width: 560, height: 360 }
const WHOLE: Crop = { l: 0, t: 0, r: 0, b: 0 }
/** At least so much of either side stays. */
const LEAST = 0.05
const share = (value: number) => Math.round(Math.max(0, Math.min(1 - LEAST, value)) * 10_000) / 10_000

interface CropDialogProps {
  element: ImageElement
  onApply: (crop: Crop) => void
  onClose: () => void
}

export function CropDialog({ element: { src, crop = WHOLE, naturalW, naturalH }, onApply, onClose }: CropDialogProps) {
  const aspect = naturalW && naturalH ? naturalW / naturalH : 1.6
  const width = Math.min(MOST.width, Math.round(MOST.height * aspect))
  const height = Math.round(width / aspect)
  const [now, setNow] = useState(crop)
  const drag = (press: PointerEvent<HTMLElement>, corner: 'tl' | 'br' | 'all') => {
    if (press.button !== 0) return
    press.preventDefault()
    press.stopPropagation()
    const target = press.currentTarget
    const box = target.closest(`.${styles.crop}`)?.getBoundingClientRect()
    if (!box) return
    target.setPointerCapture(press.pointerId)
    const start = now
    const onMove = (event: globalThis.PointerEvent) => {
      const dx = (event.clientX - press.clientX) / box.width
      const dy = (event.clientY - press.clientY) / box.height
      const within = (value: number, most: number) => Math.max(0, Math.min(value, most))
      if (corner === 'tl') setNow({ ...start, l: within(start.l + dx, 1 - start.r - LEAST), t: within(start.t + dy, 1 - start.b - LEAST) })
      else if (corner === 'br')
        setNow({ ...start, r: within(start.r - dx, 1 - start.l - LEAST), b: within(start.b - dy, 1 - start.t - LEAST) })
      else {
        const x = Math.max(-start.l, Math.min(dx, start.r))
        const y = Math.max(-start.t, Math.min(dy, start.b))
        setNow({ l: start.l + x, r: start.r - x, t: start.t + y, b: start.b - y })
      }
    }
    target.addEventListener('pointermove', onMove)
    const end = () => target.removeEventListener('pointermove', onMove)
    target.addEventListener('lostpointercapture', end, { once: true })
  }
  const percent = (value: number) => `${value * 100}%`
  const frame: CSSProperties = { left: percent(now.l), top: percent(now.t), right: percent(now.r), bottom: percent(now.b) }
  return (
    <Dialog
      title="Crop image"
      width={width + 48}
      testId="slides-crop-dialog"
      onClose={onClose}
      actions={
        <>
          <Button tone="plain" onClick={() => setNow(WHOLE)}>
            Reset
          </Button>
          <Button onClick={onClose}>Cancel</Button>
          <Button tone="primary" onClick={() => onApply({ l: share(now.l), t: share(now.t), r: share(now.r), b: share(now.b) })}>
            Apply
          </Button>
        </>
      }
    >
      <div className={styles.crop} style={{ width, height }}>
        <img src={pageAddress(fileAddressOf(src))} alt="" draggable={false} />
        <div className={styles.cropFrame} style={frame} onPointerDown={(event) => drag(event, 'all')}>
          <i onPointerDown={(event) => drag(event, 'tl')} />
          <i onPointerDown={(event) => drag(event, 'br')} />
        </div>
      </div>
    </Dialog>
  )
}

const isRange = (text: string) => /^\$?[a-z]{1,3}\$?\d+:\$?[a-z]{1,3}\$?\d+$/i.test(text) && parseRange(text) !== null

interface ChartLinkDialogProps {
  current: ChartSheetLink | undefined
  onApply: (link: ChartSheetLink, title: string) => void
  onClose: () => void
}

export function ChartLinkDialog({ current, onApply, onClose }: ChartLinkDialogProps) {
  const [sheets, setSheets] = useState<readonly DocumentMeta[] | null>(null)
  const [failed, setFailed] = useState(false)
  const [chosen, setChosen] = useState(current?.sheetDocId ?? '')
  const [range, setRange] = useState(current?.range ?? 'A1:C10')
  const [headerRow, setHeaderRow] = useState(current?.headerRow ?? true)
  const [headerCol, setHeaderCol] = useState(current?.headerCol ?? true)
  const id = useId()
  useEffect(() => {
    let left = false
    api.documents.list().then(
      (list) => !left && setSheets(list.filter(({ docType, archived }) => docType === 'sheet' && !archived)),
      () => !left && setFailed(true),
    )
    return () => {
      left = true
    }
  }, [])
  const sheet = sheets?.find((one) => one.id === chosen) ?? sheets?.[0]
  const text = range.trim()
  const isValid = isRange(text)
  return (
    <Dialog
      title="Link chart to sheet data"
      width={440}
      testId="slides-chart-link-dialog"
      onClose={onClose}
      actions={
        <>
          <Button onClick={onClose}>Cancel</Button>
          <Button
            tone="primary"
            disabled={!sheet || !isValid}
            onClick={() => sheet && onApply({ sheetDocId: sheet.id, range: text, headerRow, headerCol }, sheet.title || 'Chart')}
          >
            Link data
          </Button>
        </>
      }
    >
      {failed && <p role="alert">The spreadsheets could not be listed. Close this and try again.</p>}
      {!sheets && !failed && <p>Loading spreadsheets…</p>}
      {sheets && !sheets.length && (
        <p>There are no spreadsheets in this workspace yet. Create a sheet, then link the chart to a range on it.</p>
      )}
      {sheet && (
        <div className={styles.form}>
          <label htmlFor={`${id}-sheet`}>Spreadsheet</label>
          <select id={`${id}-sheet`} className="zv-field" value={sheet.id} onChange={(event) => setChosen(event.target.value)}>
            {sheets?.map((one) => (
              <option key={one.id} value={one.id}>
                {one.title || 'Untitled sheet'}
              </option>
            ))}
          </select>
          <small>Reads the first tab of the chosen spreadsheet.</small>
          <label htmlFor={`${id}-range`}>Range</label>
          <input
            id={`${id}-range`}
            type="text"
            className="zv-field"
            placeholder="A1:C10"
            spellCheck={false}
            value={range}
            onChange={(event) => setRange(event.target.value)}
          />
          {text && !isValid && <small role="alert">Use an A1:C10 style range.</small>}
          <Check label="First row = series names" checked={headerRow} onChange={setHeaderRow} />
          <Check label="First col = categories" checked={headerCol} onChange={setHeaderCol} />
        </div>
      )}
    </Dialog>
  )
}

function AccessibilityDialog({ onClose }: { onClose: () => void }) {
  const deck = useSlides((state) => state.deck)
  const issues = useMemo(() => checkDeckAccessibility(deck), [deck])
  return (
    <Dialog
      title="Accessibility"
      width={460}
      corner={<IconButton icon="close" label="Close" onClick={onClose} />}
      testId="slides-a11y"
      onClose={onClose}
    >
      <ul className={styles.issues}>
        {issues.map(({ severity, message }) => (
          <li key={message} data-severity={severity}>
            <SymbolIcon name={severity === 'error' ? 'error_outline' : 'warning'} size={18} />
            {message}
          </li>
        ))}
        {!issues.length && (
          <li>
            <SymbolIcon name="check_circle" size={18} />
            Every picture has a description and every slide a title.
          </li>
        )}
      </ul>
    </Dialog>
  )
}
