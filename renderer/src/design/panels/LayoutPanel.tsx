// Margins and columns, master pages and layers.
import { type ReactNode, useState } from 'react'
import { addLayer, countOnLayers, deleteLayer, moveToLayer, patchLayer } from '../../../../shared/design/layers.ts'
import { addMaster, assignMaster, deleteMaster, renameMaster } from '../../../../shared/design/masters.ts'
import { designLayers, masterForPage } from '../../../../shared/design/pages.ts'
import { printedPixelsPerInch } from '../../../../shared/design/sizes.ts'
import type { DesignBody, DesignElement, DesignMaster, Sides } from '../../../../shared/design/types.ts'
import { LayerRow } from '../../editorKit/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { Check } from '../../lib/kit/Check.tsx'
import { SelectField } from '../../lib/kit/Field.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { NameField } from '../../lib/NameField.tsx'
import { useDesign, useDesignSession } from '../editor/session.ts'
import { NumberField, Part } from './fields.tsx'
import styles from './panels.module.css'

const SIDES = [
  ['top', 'Top'],
  ['right', 'Right'],
  ['bottom', 'Bottom'],
  ['left', 'Left'],
] as const
const NO_MARGINS: Sides = { top: 0, right: 0, bottom: 0, left: 0 }
const ONE_COLUMN = { count: 1, gutter: 16 }
const GRID = { spacing: 12, offset: 0 }

export function LayoutPanel() {
  return (
    <>
      <Grid />
      <Masters />
      <Layers />
    </>
  )
}

function Grid() {
  const session = useDesignSession()
  const design = useDesign((state) => state.design)
  const { margins = NO_MARGINS, columns = ONE_COLUMN, baselineGrid, facing, pageNumberStart = 1, guides, bleed = 0 } = design
  const off = session.readOnly
  const pixelsPerInch = printedPixelsPerInch(design)
  const patch = (part: Partial<DesignBody>) => session.changeDesign((one) => ({ ...one, ...part }))
  const placed = (guides?.v.length ?? 0) + (guides?.h.length ?? 0)
  const setGrid = (on: boolean) => session.changeDesign(({ baselineGrid: _, ...rest }) => (on ? { ...rest, baselineGrid: GRID } : rest))
  const setFacing = (on: boolean) => session.changeDesign(({ facing: _, ...rest }) => (on ? { ...rest, facing: true } : rest))
  const setBleed = (next: number) => session.changeDesign(({ bleed: _, ...rest }) => (next ? { ...rest, bleed: Math.round(next) } : rest))
  return (
    <>
      <Part title="Margins & columns">
        <div className={styles.four}>
          {SIDES.map(([side, label]) => (
            <NumberField
              key={side}
              label={label}
              pixelsPerInch={pixelsPerInch}
              value={Math.round(margins[side])}
              disabled={off}
              onChange={(value) => patch({ margins: { ...margins, [side]: value } })}
            />
          ))}
        </div>
        <div className={styles.two}>
          <NumberField
            label="Cols"
            value={columns.count}
            min={1}
            max={20}
            empty={1}
            disabled={off}
            onChange={(count) => patch({ columns: { ...columns, count: Math.round(count) } })}
          />
          <NumberField
            label="Gutter"
            pixelsPerInch={pixelsPerInch}
            value={Math.round(columns.gutter)}
            disabled={off}
            onChange={(gutter) => patch({ columns: { ...columns, gutter } })}
          />
        </div>
        <p className={styles.note}>In pixels, {pixelsPerInch} to the inch. You can also type “3mm” or “0.5in”.</p>
      </Part>
      <Part title="Baseline grid">
        <Check label="Use a baseline grid" checked={!!baselineGrid} disabled={off} onChange={setGrid} />
        {baselineGrid && (
          <>
            <div className={styles.two}>
              <NumberField
                label="Every"
                value={baselineGrid.spacing}
                min={2}
                max={200}
                step={0.5}
                empty={12}
                disabled={off}
                onChange={(spacing) => patch({ baselineGrid: { ...baselineGrid, spacing } })}
              />
              <NumberField
                label="From"
                value={baselineGrid.offset ?? 0}
                step={0.5}
                disabled={off}
                onChange={(offset) => patch({ baselineGrid: { ...baselineGrid, offset } })}
              />
            </div>
            <p className={styles.note}>
              The grid shows with the layout guides. Text only sits on it where a paragraph style asks to: turn on “Snap to the baseline
              grid” in Layout → Paragraph styles.
            </p>
          </>
        )}
      </Part>
      <Part title="Document">
        <Check label="Facing pages (spreads)" checked={facing === true} disabled={off} onChange={setFacing} />
        <div className={styles.two}>
          <NumberField
            label="Numbering from"
            value={pageNumberStart}
            min={-999}
            empty={1}
            disabled={off}
            onChange={(start) => patch({ pageNumberStart: Math.round(start) })}
          />
          <NumberField label="Bleed" pixelsPerInch={pixelsPerInch} value={bleed} max={200} disabled={off} onChange={setBleed} />
        </div>
        <div className={styles.line}>
          <Button small disabled={off || !placed} onClick={() => patch({ guides: { v: [], h: [] } })}>
            Clear guides
          </Button>
          <span className={styles.note}>{placed} placed — drag from a ruler to add</span>
        </div>
      </Part>
    </>
  )
}

const NO_MASTER = ''

function Masters() {
  const session = useDesignSession()
  const design = useDesign((state) => state.design)
  const { masters = [], activePage, pages, editingMasterId } = design
  const own = masterForPage(design, pages[activePage])?.id ?? NO_MASTER
  const off = session.readOnly
  return (
    <Part
      title="Master pages"
      action={
        <IconButton
          icon="add"
          label="New master page"
          small
          disabled={off}
          onClick={() => session.changeDesign(addMaster, { selected: new Set(), story: null })}
        />
      }
    >
      <p className={styles.note}>
        Anything on a master repeats on every page that uses it, underneath the page's own content. Put <code>{'{#}'}</code> in a text frame
        for the page number and <code>{'{pages}'}</code> for the total.
      </p>
      {!masters.length && <p className={styles.note}>No masters yet.</p>}
      <ul className={styles.list}>
        {masters.map((master) => (
          <MasterRow key={master.id} master={master} isEdited={master.id === editingMasterId}>
            <IconButton
              icon="delete"
              label="Delete master"
              aria-label={`Delete ${master.name}`}
              small
              disabled={off}
              onClick={() => session.changeDesign((one) => deleteMaster(one, master.id), { selected: new Set() })}
            />
          </MasterRow>
        ))}
      </ul>
      <SelectField
        label="This page uses"
        value={own}
        disabled={off}
        options={[{ value: NO_MASTER, label: 'None' }, ...masters.map(({ id, name }) => ({ value: id, label: name }))]}
        onChange={(id) => session.changeDesign((one) => assignMaster(one, one.activePage, id || null))}
      />
    </Part>
  )
}

function MasterRow({ master: { id, name }, isEdited, children }: { master: DesignMaster; isEdited: boolean; children: ReactNode }) {
  const session = useDesignSession()
  const [naming, setNaming] = useState(false)
  return (
    <li className={join(styles.row, isEdited && styles.on)}>
      {naming ? (
        <NameField
          start={name}
          className="zv-field"
          aria-label="Name of the master"
          onSave={(next, { run }) => next !== '' && session.changeDesign((design) => renameMaster(design, id, next), { run })}
          onDone={() => setNaming(false)}
        />
      ) : (
        // biome-ignore lint/a11y/noStaticElementInteractions: the name can also be changed by key, with F2 on the button beside it
        <span data-tip="Double-click to rename" onDoubleClick={() => !session.readOnly && setNaming(true)}>
          {name}
        </span>
      )}
      <Button
        small
        tone="plain"
        disabled={session.readOnly}
        data-tip={isEdited ? 'Stop editing this master' : 'Edit this master'}
        onKeyDown={(event) => event.key === 'F2' && setNaming(true)}
        onClick={() => session.editMaster(isEdited ? null : id)}
      >
        {isEdited ? 'Done' : 'Edit'}
      </Button>
      {children}
    </li>
  )
}

function Layers() {
  const session = useDesignSession()
  const design = useDesign((state) => state.design)
  const hasSelection = useDesign((state) => state.selected.size > 0)
  const layers = designLayers(design)
  const counts = countOnLayers(design)
  const off = session.readOnly
  const moveHere = (id: string) =>
    session.changeElements((elements) => moveToLayer(elements as DesignElement[], session.selected, id) as typeof elements)
  return (
    <Part
      title="Layers"
      action={<IconButton icon="add" label="New layer" small disabled={off} onClick={() => session.changeDesign(addLayer)} />}
    >
      <p className={styles.note}>
        Hide a layer to get it out of the way; lock one so its objects cannot be selected or moved. Hidden layers stay out of the export.
      </p>
      <ul className={styles.list}>
        {layers.map(({ id, name, visible, locked }) => (
          <LayerRow
            key={id}
            name={name}
            visible={visible}
            locked={locked}
            disabled={off}
            detail={counts.get(id)}
            onVisible={(next) => session.changeDesign((one) => patchLayer(one, id, { visible: next }), { selected: new Set() })}
            onLocked={(next) => session.changeDesign((one) => patchLayer(one, id, { locked: next }), { selected: new Set() })}
            onRename={(next, { run }) => session.changeDesign((one) => patchLayer(one, id, { name: next }), { run })}
          >
            {hasSelection && !off && (
              <Button small tone="plain" data-tip="Move the selected objects onto this layer" onClick={() => moveHere(id)}>
                Move here
              </Button>
            )}
            {id !== 'base' && layers.length > 1 && (
              <IconButton
                icon="delete"
                label="Delete layer — its objects move to the base layer"
                aria-label={`Delete ${name}`}
                small
                disabled={off}
                onClick={() => session.changeDesign((one) => deleteLayer(one, id))}
              />
            )}
          </LayerRow>
        ))}
      </ul>
    </Part>
  )
}
