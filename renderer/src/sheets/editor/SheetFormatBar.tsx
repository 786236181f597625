// The strip of the Home tab. Each control watches only what it shows of the active cell.
import { NUMBER_FORMAT_PRESETS } from '../../../../shared/sheets/presets.ts'
import {
  BarColorSwatch,
  BarGroup,
  BarSelect,
  BarToggle,
  CommandButton,
  commandShortcut,
  commandState,
  FontPicker,
  runCommand,
} from '../../editorKit/index.ts'
import { activeFormatOf } from './actions.ts'
import type { SheetContext } from './context.ts'
import { useSheet, useSheetSession } from './session.ts'

const TEXT_COLOURS: readonly string[] = [
  ...['#1c1917', '#44403c', '#57534e', '#78716c', '#a8a29e', '#d6d3d1', '#f5f5f4', '#ffffff'],
  ...['#dc2626', '#ea580c', '#ca8a04', '#16a34a', '#0891b2', '#2563eb', '#7c3aed', '#db2777'],
  ...['#7f1d1d', '#7c2d12', '#713f12', '#14532d', '#164e63', '#1e3a8a', '#4c1d95', '#831843'],
]
export const FILL_COLOURS: readonly string[] = [
  ...['#fee2e2', '#ffedd5', '#fef9c3', '#dcfce7', '#cffafe', '#dbeafe', '#ede9fe', '#fce7f3'],
  ...['#fecaca', '#fed7aa', '#fde68a', '#bbf7d0', '#a5f3fc', '#bfdbfe', '#ddd6fe', '#fbcfe8'],
  ...['#f5f5f4', '#e7e5e4', '#d6d3d1', '#a8a29e', '#78716c', '#57534e', '#44403c', '#1c1917'],
]

function CommandToggle({ id, context }: { id: string; context: SheetContext }) {
  const command = context.commands.get(`sheet-${id}`)
  const pressed = useSheet(() => command?.checked?.() ?? false)
  if (!command) return null
  const shortcut = commandShortcut(command)
  return (
    <BarToggle
      icon={command.icon ?? 'check'}
      label={command.label}
      {...(shortcut && { shortcut })}
      pressed={pressed}
      testid={`sheet-bar-${id}`}
      onChange={() => runCommand(command)}
    />
  )
}

export function SheetCommand({ id, context, showLabel }: { id: string; context: SheetContext; showLabel?: boolean }) {
  const command = context.commands.get(`sheet-${id}`)
  useSheet(() => commandState(command))
  if (!command) return null
  const tip = command.barLabel ?? command.label
  const shown = command.shortLabel ?? command.label
  const label = showLabel && !tip.startsWith(shown) ? `${shown} — ${tip}` : tip
  return <CommandButton command={command} label={label} testid={`sheet-bar-${id}`} showLabel={showLabel} />
}

export function SheetFormatBar(context: SheetContext) {
  const { actions } = context
  const session = useSheetSession()
  const font = useSheet(() => activeFormatOf(session)?.fontFamily) ?? ''
  const colour = useSheet(() => activeFormatOf(session)?.color)
  const fill = useSheet(() => activeFormatOf(session)?.bg)
  const kind = useSheet(() => activeFormatOf(session)?.numFmt?.kind) ?? 'general'
  return (
    <>
      <BarGroup label="Font">
        <FontPicker
          value={font}
          onChange={(family) => actions.format({ fontFamily: family || undefined })}
          allowDefault
          testid="sheet-bar-font"
        />
      </BarGroup>
      <CommandToggle id="bold" context={context} />
      <CommandToggle id="italic" context={context} />
      <CommandToggle id="underline" context={context} />
      <hr />
      <BarColorSwatch
        icon="format_color_text"
        label="Text colour"
        value={colour}
        palette={TEXT_COLOURS}
        allowNone
        testid="sheet-bar-color"
        onChange={(color) => actions.format({ color })}
      />
      <BarColorSwatch
        icon="format_color_fill"
        label="Fill colour"
        value={fill}
        palette={FILL_COLOURS}
        allowNone
        testid="sheet-bar-fill"
        onChange={(bg) => actions.format({ bg })}
      />
      <hr />
      <CommandToggle id="align-left" context={context} />
      <CommandToggle id="align-center" context={context} />
      <CommandToggle id="align-right" context={context} />
      <CommandToggle id="merge" context={context} />
      <hr />
      <BarSelect
        label="Number format"
        value={NUMBER_FORMAT_PRESETS.find(({ format }) => format.kind === kind)?.id ?? ''}
        options={NUMBER_FORMAT_PRESETS.map(({ id, barLabel }) => ({ value: id, label: barLabel }))}
        testid="sheet-bar-number-format"
        onChange={(id) => {
          const preset = NUMBER_FORMAT_PRESETS.find((one) => one.id === id)
          if (preset) actions.numberFormat(preset.format)
        }}
      />
      <hr />
      <SheetCommand id="clear-format" context={context} />
    </>
  )
}
