// The strip for words.
import { hasWords } from '../../../../shared/slides/text.ts'
import { BarColorSwatch, BarFontSizeInput, BarGroup, BarToggle, FontPicker } from '../../editorKit/index.ts'
import { canStyleText, changeTexts, lineStyleOf, styleLines, styleText, textSizeOf, textStyleOf } from '../actions.ts'
import { paletteOf } from './palette.ts'
import { ToolButton, useElements, useElementTools } from './tools.tsx'

const SIZES = [12, 14, 18, 20, 24, 28, 32, 40, 48, 54, 64, 80, 96, 120]
const SIDES = [
  ['left', 'Align left'],
  ['center', 'Align centre'],
  ['right', 'Align right'],
] as const
const LISTS = [
  ['bullet', 'Bulleted list', 'format_list_bulleted'],
  ['number', 'Numbered list', 'format_list_numbered'],
] as const

export function TextControls() {
  const { host, name } = useElementTools()
  const theme = useElements((one) => one.theme)
  const text = useElements(({ chosen }) => chosen.find(hasWords))
  const style = useElements(textStyleOf)
  const size = useElements(textSizeOf)
  const line = useElements(lineStyleOf)
  const isOn = useElements(canStyleText)
  const off = isOn ? {} : { disabled: true, disabledReason: 'Select a text first.' }
  return (
    <>
      <BarGroup label="Font">
        <FontPicker
          compact
          allowDefault={false}
          value={isOn ? (text?.fontFamily ?? theme.fontBody) : ''}
          onChange={(fontFamily) => changeTexts(host, (element) => ({ ...element, fontFamily }), 'font')}
          testid={`${name}-bar-font`}
          {...off}
        />
      </BarGroup>
      <BarFontSizeInput
        value={isOn && !Number.isNaN(size) ? (size ?? theme.bodyStyle.fontSize) : undefined}
        min={6}
        max={400}
        presets={SIZES}
        onChange={(fontSize) => styleText(host, { fontSize }, 'size')}
        testid={`${name}-bar-size`}
        {...off}
      />
      {['bold', 'italic', 'underline'].map((id) => (
        <ToolButton key={id} id={id} />
      ))}
      <BarColorSwatch
        icon="format_color_text"
        label="Text colour"
        value={style?.color}
        palette={paletteOf(theme)}
        onChange={(color) => color && styleText(host, { color }, 'colour')}
        testid={`${name}-bar-colour`}
        {...off}
      />
      <hr />
      {SIDES.map(([align, label]) => (
        <BarToggle
          key={align}
          icon={`format_align_${align}`}
          label={label}
          pressed={isOn && (line?.align ?? 'left') === align}
          onChange={() => styleLines(host, { align })}
          testid={`${name}-bar-${align}`}
          {...off}
        />
      ))}
      {LISTS.map(([listStyle, label, icon]) => (
        <BarToggle
          key={listStyle}
          icon={icon}
          label={label}
          pressed={line?.listStyle === listStyle}
          onChange={(on) => styleLines(host, { listStyle: on ? listStyle : 'none' })}
          testid={`${name}-bar-${listStyle}`}
          {...off}
        />
      ))}
    </>
  )
}
