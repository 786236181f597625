// The strip for words.
import type { TextElement } from '../../../../shared/slides/types.ts'
import { BarColorSwatch, BarFontSizeInput, BarGroup, BarToggle, FontPicker } from '../../editorKit/index.ts'
import { changeTexts, styleLines, styleText, textStyleOf } from '../../elements/index.ts'
import type { SlidesContext } from './context.ts'
import { CommandControl } from './controls.tsx'
import { paletteOf } from './palette.ts'
import { chosenOf, useSlides, useTheme } from './session.ts'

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

export function TextControls({ context }: { context: SlidesContext }) {
  const { session } = context
  const theme = useTheme()
  const text = useSlides((state) => chosenOf(state).find((element): element is TextElement => element.type === 'text'))
  const style = useSlides((state) => textStyleOf(chosenOf(state)))
  const off = text ? {} : { disabled: true, disabledReason: 'Select a text first.' }
  const [first] = text?.paragraphs ?? []
  return (
    <>
      <BarGroup label="Font">
        <FontPicker
          compact
          allowDefault={false}
          value={text?.fontFamily ?? ''}
          onChange={(fontFamily) => changeTexts(session, (element) => ({ ...element, fontFamily }), 'font')}
          testid="slides-bar-font"
          {...off}
        />
      </BarGroup>
      <BarFontSizeInput
        value={text ? (style?.fontSize ?? 24) : undefined}
        min={6}
        max={400}
        presets={SIZES}
        onChange={(fontSize) => styleText(session, { fontSize }, 'size')}
        testid="slides-bar-size"
        {...off}
      />
      {['bold', 'italic', 'underline'].map((id) => (
        <CommandControl key={id} id={id} context={context} />
      ))}
      <BarColorSwatch
        icon="format_color_text"
        label="Text colour"
        value={style?.color}
        palette={paletteOf(theme)}
        onChange={(color) => color && styleText(session, { color }, 'colour')}
        testid="slides-bar-colour"
        {...off}
      />
      <hr />
      {SIDES.map(([align, label]) => (
        <BarToggle
          key={align}
          icon={`format_align_${align}`}
          label={label}
          pressed={!!text && (first?.align ?? 'left') === align}
          onChange={() => styleLines(session, { align })}
          testid={`slides-bar-${align}`}
          {...off}
        />
      ))}
      {LISTS.map(([listStyle, label, icon]) => (
        <BarToggle
          key={listStyle}
          icon={icon}
          label={label}
          pressed={first?.listStyle === listStyle}
          onChange={(on) => styleLines(session, { listStyle: on ? listStyle : 'none' })}
          testid={`slides-bar-${listStyle}`}
          {...off}
        />
      ))}
    </>
  )
}
