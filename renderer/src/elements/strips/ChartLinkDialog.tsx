// Which cells of which spreadsheet a chart shows.
import { useEffect, useId, useState } from 'react'
import type { DocumentMeta } from '../../../../shared/records/document.ts'
import { parseRange } from '../../../../shared/sheets/address.ts'
import type { ChartElement } from '../../../../shared/slides/types.ts'
import { api } from '../../lib/api/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { Check } from '../../lib/kit/Check.tsx'
import { Dialog } from '../../lib/kit/Dialog.tsx'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { applyChartLink, makeChartSheet, proposeRange } from './chartLink.ts'
import styles from './strips.module.css'
import { useElementTools } from './tools.tsx'

const isRange = (text: string) => /^\$?[a-z]{1,3}\$?\d+:\$?[a-z]{1,3}\$?\d+$/i.test(text) && parseRange(text) !== undefined

export function ChartLinkDialog({ element }: { element: ChartElement }) {
  const { host, name, closeDialog } = useElementTools()
  const { source } = element
  const [sheets, setSheets] = useState<readonly DocumentMeta[] | null>(null)
  const [fault, setFault] = useState('')
  const [busy, setBusy] = useState(false)
  const [chosen, setChosen] = useState(source?.sheetDocId ?? '')
  const [range, setRange] = useState(source?.range ?? '')
  const [headerRow, setHeaderRow] = useState(source?.headerRow ?? true)
  const [headerCol, setHeaderCol] = useState(source?.headerCol ?? true)
  const id = useId()
  useEffect(() => {
    let left = false
    api.documents.list().then(
      (list) => !left && setSheets(list.filter(({ docType, archived }) => docType === 'sheet' && !archived)),
      () => !left && setFault('The spreadsheets could not be listed. Close this and try again.'),
    )
    return () => {
      left = true
    }
  }, [])
  const sheet = sheets?.find((one) => one.id === chosen) ?? sheets?.[0]
  const sheetId = sheet?.id
  const linked = source?.sheetDocId === sheetId ? source?.range : undefined
  useEffect(() => {
    if (!sheetId) return
    let left = false
    if (linked) setRange(linked)
    else void proposeRange(sheetId).then((proposed) => !left && setRange(proposed ?? 'A1:C10'))
    return () => {
      left = true
    }
  }, [sheetId, linked])
  const text = range.trim()
  const isValid = isRange(text)
  const link = () => {
    if (!sheet) return
    closeDialog()
    void applyChartLink(host, element.id, { sheetDocId: sheet.id, range: text, headerRow, headerCol }, sheet.title || 'Chart')
  }
  const makeSheet = async () => {
    setBusy(true)
    try {
      const made = await makeChartSheet(element.chart)
      host.changeElement(element.id, (one) => (one.type === 'chart' ? { ...one, source: made.link } : one))
      closeDialog()
      useViewStore.getState().goDocument(made.sheet.id)
    } catch (error) {
      console.error('[elements] a sheet for a chart could not be made', error)
      setFault('The new sheet could not be saved. Please try again.')
      setBusy(false)
    }
  }
  return (
    <Dialog
      title="Link chart to sheet data"
      width={440}
      testId={`${name}-chart-link-dialog`}
      onClose={closeDialog}
      onEnter={sheet && isValid ? link : undefined}
      actions={
        <>
          <Button onClick={closeDialog}>Cancel</Button>
          <Button tone="primary" disabled={!sheet || !isValid} onClick={link}>
            Link data
          </Button>
        </>
      }
    >
      <div className={styles.form}>
        <p>
          A chart takes its numbers from a spreadsheet.{' '}
          {sheets && !sheets.length
            ? 'There are none in this workspace yet.'
            : 'Choose the cells here, or make a new sheet with the numbers it shows now and type over them.'}
        </p>
        <Button icon="table_chart" disabled={busy || host.readOnly} onClick={makeSheet}>
          New sheet with these numbers
        </Button>
        {fault && <p role="alert">{fault}</p>}
        {!sheets && !fault && <p>Loading spreadsheets…</p>}
        {sheet && (
          <>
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
          </>
        )}
      </div>
    </Dialog>
  )
}
