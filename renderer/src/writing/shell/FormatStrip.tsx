// The Home tab: what is used all the time while writing. Each control watches its own part of the text.
import type { ReactNode } from 'react'
import {
  BarColorSwatch,
  BarDropdownMenu,
  BarFontSizeInput,
  BarToggle,
  commandShortcut,
  FontPicker,
  fontName,
  runCommand,
} from '../../editorKit/index.ts'
import { type DocFacts, useFact } from '../facts.ts'
import { commandOf, useDocSession } from '../session.ts'
import { HIGHLIGHTS, LINE_SPACINGS, PARAGRAPH_STYLES, SIZES, TEXT_COLOURS } from './choices.ts'

export function FormatStrip() {
  return (
    <>
      <StylePick />
      <FontPick />
      <SizePick />
      <Rule />
      <Toggle id="bold" state={(facts) => facts.bold} />
      <Toggle id="italic" state={(facts) => facts.italic} />
      <Toggle id="underline" state={(facts) => facts.underline} />
      <TextColour />
      <HighlightColour />
      <MoreText />
      <Rule />
      <Toggle id="align-left" state={(facts) => facts.align === 'left'} />
      <Toggle id="align-center" state={(facts) => facts.align === 'center'} />
      <Toggle id="align-right" state={(facts) => facts.align === 'right'} />
      <Toggle id="align-justify" state={(facts) => facts.align === 'justify'} />
      <LineSpacing />
      <Rule />
      <Toggle id="bullets" state={(facts) => facts.list === 'bullets'} />
      <Toggle id="numbers" state={(facts) => facts.list === 'numbers'} />
      <Toggle id="checklist" state={(facts) => facts.list === 'checklist'} />
    </>
  )
}

export const Rule = () => <hr />

export function Toggle({ id, state }: { id: string; state: (facts: DocFacts) => boolean }): ReactNode {
  const { commands } = useDocSession()
  const pressed = useFact(state)
  const command = commandOf(commands, `doc-${id}`, 'FormatStrip')
  const shortcut = commandShortcut(command)
  return (
    <BarToggle
      label={command.label}
      {...(command.icon && { icon: command.icon })}
      {...(shortcut && { shortcut })}
      pressed={pressed}
      onChange={() => runCommand(command)}
      testid={command.id}
    />
  )
}

function StylePick() {
  const { commands, togglePanel } = useDocSession()
  const block = useFact((facts) => facts.block)
  const shown =
    PARAGRAPH_STYLES.find((style) => style.block === block)?.label ?? (block.startsWith('h') ? `Heading ${block.slice(1)}` : 'Normal text')
  return (
    <BarDropdownMenu
      label="Styles — apply and customise paragraph styles"
      valueLabel={shown}
      width={124}
      testid="doc-styles"
      items={[
        ...PARAGRAPH_STYLES.map((style) => ({
          label: style.label,
          active: style.block === block,
          preview: <span style={style.look}>Aa</span>,
          run: () => runCommand(commandOf(commands, `doc-${style.command}`, 'StylePick')),
        })),
        'sep' as const,
        { label: 'Change the styles…', icon: 'text_fields', run: () => togglePanel('styles') },
      ]}
    />
  )
}

function FontPick() {
  const { editor } = useDocSession()
  const family = useFact((facts) => facts.fontFamily) ?? ''
  return (
    <FontPicker
      value={family}
      testid="doc-font"
      onChange={(next) => {
        const chain = editor.chain().focus()
        if (next) chain.setFontFamily(fontName(next)).run()
        else chain.unsetFontFamily().run()
      }}
    />
  )
}

function SizePick() {
  const { editor } = useDocSession()
  const size = useFact((facts) => facts.fontSize)
  const shown = useFact((facts) => facts.shownSize)
  return (
    <BarFontSizeInput
      value={size ?? undefined}
      fallback={shown}
      max={400}
      width={34}
      presets={SIZES}
      testid="doc-font-size"
      onChange={(next) => editor.chain().focus().setFontSize(`${next}px`).run()}
      onClear={() => editor.chain().focus().unsetFontSize().run()}
    />
  )
}

function TextColour() {
  const { editor } = useDocSession()
  const colour = useFact((facts) => facts.color)
  return (
    <BarColorSwatch
      icon="format_color_text"
      label="Text colour"
      value={colour ?? undefined}
      swatch={colour ?? 'var(--text)'}
      palette={TEXT_COLOURS}
      allowNone
      testid="doc-colour"
      onChange={(next) => {
        const chain = editor.chain().focus()
        if (next) chain.setColor(next).run()
        else chain.unsetColor().run()
      }}
    />
  )
}

function HighlightColour() {
  const { editor } = useDocSession()
  const colour = useFact((facts) => facts.highlight)
  return (
    <BarColorSwatch
      icon="ink_highlighter"
      label="Highlight"
      value={colour ?? undefined}
      palette={HIGHLIGHTS}
      allowNone
      testid="doc-highlight"
      onChange={(next) => {
        const chain = editor.chain().focus()
        if (next) chain.setHighlight({ color: next }).run()
        else chain.unsetHighlight().run()
      }}
    />
  )
}

/** What is needed now and then, behind one button. */
function MoreText() {
  const { editor, commands } = useDocSession()
  const strike = useFact((facts) => facts.strike)
  const code = useFact((facts) => facts.code)
  const below = useFact((facts) => facts.subscript)
  const above = useFact((facts) => facts.superscript)
  const run = (id: string) => () => runCommand(commandOf(commands, `doc-${id}`, 'MoreText'))
  return (
    <BarDropdownMenu
      icon="more_horiz"
      label="More ways to format text"
      showLabel={false}
      testid="doc-more-format"
      items={[
        { label: 'Strikethrough', icon: 'strikethrough_s', active: strike, run: run('strike') },
        { label: 'Inline code', icon: 'code', active: code, run: run('code') },
        { label: 'Subscript', icon: 'subscript', active: below, run: () => editor.chain().focus().toggleSubscript().run() },
        { label: 'Superscript', icon: 'superscript', active: above, run: () => editor.chain().focus().toggleSuperscript().run() },
        'sep',
        { label: 'Clear formatting', icon: 'format_clear', run: run('clear-format') },
      ]}
    />
  )
}

function LineSpacing() {
  const { editor } = useDocSession()
  const spacing = useFact((facts) => facts.lineHeight)
  const isFixed = useFact(({ block }) => /^h\d|codeblock/.test(block))
  return (
    <BarDropdownMenu
      icon="format_line_spacing"
      label="Line spacing"
      disabled={isFixed}
      disabledReason="Headings and code have a spacing of their own."
      showLabel={false}
      testid="doc-line-spacing"
      items={LINE_SPACINGS.map(({ label, value }) => ({
        label,
        active: spacing === value,
        // The library's own command is for single words, which keep no line height here.
        run: () => editor.chain().focus().updateAttributes('paragraph', { lineHeight: value }).run(),
      }))}
    />
  )
}
