// The strips that belong to one selected element of a type.
import { SERIES_CHARTS, type SeriesChartType } from '../../../../shared/charts/series.ts'
import { heightOfCropped, isCropped } from '../../../../shared/slides/paint.ts'
import { withCells } from '../../../../shared/slides/tables.ts'
import type { Border, Fill, ImageElement, SlideChart, TableElement } from '../../../../shared/slides/types.ts'
import {
  BarButton,
  BarColorSwatch,
  BarDialogButton,
  BarFontSizeInput,
  BarGroup,
  BarNumberInput,
  BarSelect,
  BarToggle,
} from '../../editorKit/index.ts'
import { patchElement } from '../actions.ts'
import { goOnInCell } from '../canvas/CellEditor.tsx'
import type { ElementHost } from '../host.ts'
import { replacePicture } from '../replacePicture.ts'
import { refreshChart } from './chartLink.ts'
import { paletteOf } from './palette.ts'
import styles from './strips.module.css'
import { useElements, useElementTools, useSingle } from './tools.tsx'
import { WordsInBar } from './WordsInBar.tsx'

const GRADIENT = { color: '#6d5dfc', color2: '#22d3ee', angle: 135 }

const useTheme = () => useElements(({ theme }) => theme)
const patcher = (host: ElementHost, id: string) => (patch: Readonly<Record<string, unknown>>, run?: string) =>
  patchElement(host, id, patch, run)

interface BorderControlsProps {
  label: string
  border: Border | undefined
  onChange: (border: Border | undefined) => void
}

function BorderColour({ label, border, onChange }: BorderControlsProps) {
  return (
    <BarColorSwatch
      icon="border_color"
      label={label}
      value={border?.color}
      palette={paletteOf(useTheme())}
      allowNone
      onChange={(color) => onChange(color ? { ...border, color, width: border?.width || 2 } : undefined)}
    />
  )
}

export function ShapeTab() {
  const { host, name } = useElementTools()
  const theme = useTheme()
  const element = useSingle('shape')
  if (!element) return null
  const { id, fill, border } = element
  const patch = patcher(host, id)
  const solid = fill?.type === 'solid' ? (fill.color ?? '#000000') : undefined
  const gradient = fill?.type === 'gradient' ? { ...GRADIENT, ...fill } : null
  const setGradient = (part: Partial<typeof GRADIENT>) =>
    patch({ fill: { ...GRADIENT, ...gradient, ...part, type: 'gradient' } satisfies Fill }, 'gradient')
  return (
    <>
      <BarColorSwatch
        icon="format_color_fill"
        label="Fill"
        value={solid}
        palette={paletteOf(theme)}
        allowNone
        onChange={(color) => patch({ fill: color ? { type: 'solid', color } : { type: 'none' } }, 'fill')}
        testid={`${name}-fill`}
      />
      <BorderColour label="Border colour" border={border} onChange={(next) => patch({ border: next }, 'border')} />
      <BarNumberInput
        label="Border width"
        suffix="px"
        width={36}
        value={border?.width ?? 0}
        min={0}
        max={40}
        onChange={(width) => border && patch({ border: { ...border, width } }, 'border width')}
        {...(!border && { disabled: true, disabledReason: 'Pick a border colour first.' })}
      />
      <hr />
      {gradient ? (
        <BarGroup label="Gradient">
          <BarColorSwatch
            icon="gradient"
            label="Gradient start"
            value={gradient.color}
            palette={paletteOf(theme)}
            onChange={(color) => color && setGradient({ color })}
          />
          <BarColorSwatch
            icon="gradient"
            label="Gradient end"
            value={gradient.color2}
            palette={paletteOf(theme)}
            onChange={(color2) => color2 && setGradient({ color2 })}
          />
          <BarNumberInput
            label="Gradient angle"
            suffix="°"
            width={36}
            value={gradient.angle}
            min={0}
            max={360}
            onChange={(angle) => setGradient({ angle })}
          />
          <BarButton
            label="Back to a solid fill"
            icon="format_color_fill"
            onClick={() => patch({ fill: { type: 'solid', color: gradient.color } })}
          />
        </BarGroup>
      ) : (
        <BarButton label="Gradient fill" icon="gradient" showLabel onClick={() => setGradient(solid ? { color: solid } : {})} />
      )}
    </>
  )
}

export function LineTab() {
  const { host } = useElementTools()
  const theme = useTheme()
  const element = useSingle('line')
  if (!element) return null
  const patch = patcher(host, element.id)
  return (
    <>
      <BarColorSwatch
        icon="border_color"
        label="Line colour"
        value={element.stroke}
        palette={paletteOf(theme)}
        onChange={(stroke) => stroke && patch({ stroke }, 'stroke')}
      />
      <BarNumberInput
        label="Line width"
        suffix="px"
        width={36}
        value={element.strokeWidth ?? 2}
        min={1}
        max={40}
        onChange={(strokeWidth) => patch({ strokeWidth }, 'width')}
      />
      <BarToggle
        icon="arrow_right_alt"
        label="Arrowhead"
        showLabel
        pressed={element.arrowEnd === true}
        onChange={(arrowEnd) => patch({ arrowEnd })}
      />
    </>
  )
}

const FITS = [
  { value: 'contain', label: 'Fit (show all)' },
  { value: 'cover', label: 'Fill frame (crop)' },
  { value: 'fill', label: 'Stretch' },
]

export function ImageTab() {
  const { host, name, openDialog } = useElementTools()
  const element = useSingle('image')
  if (!element) return null
  const { id, alt = '', fit = 'contain', lockAspect = false, crop, border }: ImageElement = element
  const height = heightOfCropped(element, crop)
  const patch = patcher(host, id)
  return (
    <>
      <WordsInBar group="Alt text" label="Alt text (for accessibility)" value={alt} onChange={(next) => patch({ alt: next }, 'alt')} />
      <BarButton
        icon="swap_horiz"
        label="Replace image…"
        showLabel
        onClick={() => void replacePicture(host, element)}
        testid={`${name}-replace`}
      />
      <BarSelect
        label="How the image fills its frame"
        value={fit}
        options={FITS}
        width={140}
        onChange={(next) => patch({ fit: next })}
        {...(isCropped(crop) && { disabled: true, disabledReason: 'What is left of a cropped image fills its frame.' })}
      />
      <BarToggle
        icon={lockAspect ? 'lock' : 'lock_open'}
        label="Lock aspect ratio"
        pressed={lockAspect}
        onChange={(next) => patch({ lockAspect: next })}
      />
      <BarDialogButton icon="crop" label={crop ? 'Edit crop' : 'Crop'} onOpen={() => openDialog('crop', id)} testid={`${name}-crop`} />
      <BarButton
        icon="crop_free"
        label="Remove the crop"
        onClick={() => patch({ crop: undefined, h: heightOfCropped(element) ?? element.h })}
        {...(!crop && { disabled: true, disabledReason: 'The image is not cropped.' })}
      />
      <BarButton
        icon="aspect_ratio"
        label="Reset proportions"
        onClick={() => height !== null && patch({ h: height })}
        {...(height === null && { disabled: true, disabledReason: 'The image’s natural size is unknown.' })}
      />
      <BorderColour label="Image border colour" border={border} onChange={(next) => patch({ border: next }, 'border')} />
    </>
  )
}

const TABLE_SIZES = [6, 7, 8, 9, 10, 11, 12, 14, 16, 18, 20, 24, 28, 32]
/** The rows keep as much room as their words had: smaller ones make the table lower. */
const withTextSize = (table: TableElement, fontSize: number): TableElement => ({
  ...table,
  fontSize,
  h: Math.round((table.h * fontSize) / (table.fontSize ?? 16)),
})

export function TableTab() {
  const { host, name, toggleCells } = useElementTools()
  const element = useSingle('table')
  if (!element) return null
  const { id, cells, fontSize = 16, headerRow = false } = element
  const width = cells[0]?.length ?? 1
  const patch = patcher(host, id)
  const set = (next: string[][]) => host.changeElement(id, (one) => (one.type === 'table' ? withCells(one, next) : one))
  const addRow = () => {
    set([...cells, Array.from({ length: width }, () => '')])
    goOnInCell(id, { r: cells.length, c: 0 })
  }
  const addColumn = () => {
    set(cells.map((row) => [...row, '']))
    goOnInCell(id, { r: 0, c: width })
  }
  return (
    <>
      <BarButton icon="add_row_below" label="Add row" showLabel onClick={addRow} testid={`${name}-add-row`} />
      <BarButton icon="add_column_right" label="Add column" showLabel onClick={addColumn} />
      <BarButton
        icon="delete"
        label="Remove last row"
        onClick={() => set(cells.slice(0, -1))}
        {...(cells.length < 2 && { disabled: true, disabledReason: 'A table keeps at least one row.' })}
      />
      <BarButton
        icon="delete_sweep"
        label="Remove last column"
        onClick={() => set(cells.map((row) => row.slice(0, -1)))}
        {...(width < 2 && { disabled: true, disabledReason: 'A table keeps at least one column.' })}
      />
      <BarFontSizeInput
        label="Text size"
        value={fontSize}
        min={5}
        max={200}
        presets={TABLE_SIZES}
        onChange={(next) => host.changeElement(id, (one) => (one.type === 'table' ? withTextSize(one, next) : one), { run: `size ${id}` })}
        testid={`${name}-table-size`}
      />
      <BarToggle icon="table_rows" label="Header row" showLabel pressed={headerRow} onChange={(next) => patch({ headerRow: next })} />
      <BarDialogButton icon="edit" label="Edit cells" onOpen={() => toggleCells()} controls="shell-panel-cells" testid={`${name}-cells`} />
    </>
  )
}

const CHART_LABELS: Readonly<Record<SeriesChartType, string>> = { bar: 'Bar', line: 'Line', area: 'Area', pie: 'Pie', scatter: 'Scatter' }
const CHARTS = SERIES_CHARTS.map((value) => ({ value, label: CHART_LABELS[value] }))

export function ChartTab() {
  const { host, name, openDialog } = useElementTools()
  const element = useSingle('chart')
  if (!element) return null
  const { id, chart, source } = element
  const set = (part: Partial<SlideChart>, run?: string) => patchElement(host, id, { chart: { ...chart, ...part } }, run)
  return (
    <>
      <WordsInBar group="Chart title" value={chart.title ?? ''} onChange={(title) => set({ title }, 'title')} />
      <BarSelect
        label="Chart type"
        value={chart.type}
        options={CHARTS}
        onChange={(type) => set({ type: type as SeriesChartType })}
        testid={`${name}-chart-type`}
      />
      {(chart.type === 'bar' || chart.type === 'area') && (
        <BarToggle
          icon="stacked_bar_chart"
          label="Stacked"
          showLabel
          pressed={chart.stacked === true}
          onChange={(stacked) => set({ stacked })}
        />
      )}
      <BarDialogButton icon="link" label="Link a sheet range" onOpen={() => openDialog('chart-link', id)} testid={`${name}-chart-link`} />
      <BarButton
        icon="refresh"
        label="Refresh from sheet"
        showLabel
        onClick={() => refreshChart(host, id)}
        {...(!source && { disabled: true, disabledReason: 'Link a sheet range first.' })}
      />
      {source && (
        <span className={styles.fact} data-tip={source.range}>
          Linked to {source.range}
        </span>
      )}
    </>
  )
}
