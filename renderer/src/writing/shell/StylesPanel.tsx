// The styles of a document: a press applies one, and the controls in a heading's row change all headings of that level.
import type { CSSProperties } from 'react'
import { HEADING_SIZE, type HeadingLevel, type HeadingStyle } from '../../../../shared/writing/headingStyles.ts'
import { runCommand } from '../../editorKit/index.ts'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { useFact } from '../facts.ts'
import { editLink } from '../link.ts'
import { commandOf, useDocSession } from '../session.ts'
import { HEADING_SIZES } from './choices.ts'
import styles from './StylesPanel.module.css'

const PREVIEW_MOST = 18
const LEVELS: readonly HeadingLevel[] = [1, 2, 3]

export function StylesPanel() {
  const { editor, commands, headingStyles, setHeadingStyles, readOnly } = useDocSession()
  const block = useFact((facts) => facts.block)
  const list = useFact((facts) => facts.list)
  const run = (id: string) => () => runCommand(commandOf(commands, `doc-${id}`, 'StylesPanel'))

  const change = (level: HeadingLevel, patch: HeadingStyle) => {
    const next = { ...headingStyles[level], ...patch }
    const kept = Object.fromEntries(Object.entries(next).filter(([, value]) => value !== undefined))
    setHeadingStyles({ ...headingStyles, [level]: kept })
  }
  const row = (id: string, label: string, isActive: boolean, look?: CSSProperties) => (
    <button
      type="button"
      title={`Apply ${label}`}
      disabled={readOnly}
      className={join(styles.name, isActive && styles.on)}
      style={look}
      onMouseDown={(event) => event.preventDefault()}
      onClick={run(id)}
    >
      {label}
    </button>
  )
  return (
    <div className={styles.styles}>
      {row('paragraph', 'Normal text', block === 'paragraph' && !list)}
      {LEVELS.map((level) => {
        const style = headingStyles[level] ?? {}
        const size = style.fontSize ?? HEADING_SIZES[level]
        const look: CSSProperties = {
          fontSize: Math.min(PREVIEW_MOST, size),
          fontWeight: style.bold === false ? 400 : 600,
          ...(style.italic && { fontStyle: 'italic' }),
        }
        return (
          <div key={level} className={styles.heading}>
            {row(`h${level}`, `Heading ${level}`, block === `h${level}`, look)}
            <IconButton
              icon="format_bold"
              label="Bold"
              small
              disabled={readOnly}
              on={style.bold !== false}
              onClick={() => change(level, { bold: style.bold === false })}
            />
            <IconButton
              icon="format_italic"
              label="Italic"
              small
              disabled={readOnly}
              on={!!style.italic}
              onClick={() => change(level, { italic: !style.italic })}
            />
            <input
              key={style.fontSize ?? 'default'}
              type="text"
              inputMode="numeric"
              aria-label={`Size of heading ${level}`}
              placeholder={String(HEADING_SIZES[level])}
              defaultValue={style.fontSize ?? ''}
              disabled={readOnly}
              onKeyDown={(event) => event.key === 'Enter' && event.currentTarget.blur()}
              onBlur={({ currentTarget }) => {
                const typed = Number.parseInt(currentTarget.value, 10)
                const next = Number.isFinite(typed) ? Math.min(HEADING_SIZE.most, Math.max(HEADING_SIZE.least, typed)) : undefined
                if (next !== style.fontSize) change(level, { fontSize: next } as HeadingStyle)
              }}
            />
            <input
              type="color"
              aria-label={`Colour of heading ${level}`}
              value={/^#[0-9a-f]{6}$/i.test(style.color ?? '') ? style.color : '#1c1917'}
              disabled={readOnly}
              onChange={(event) => change(level, { color: event.target.value })}
            />
          </div>
        )
      })}
      {row('bullets', 'Bulleted list', list === 'bullets')}
      {row('numbers', 'Numbered list', list === 'numbers')}
      {row('checklist', 'Checklist', list === 'checklist')}
      {row('quote', 'Quote', block === 'quote')}
      {row('codeblock', 'Code block', block === 'codeblock')}
      <button type="button" className={styles.name} disabled={readOnly} onClick={() => void editLink(editor)}>
        Hyperlink
      </button>
      <footer>Click a name to apply it. Editing a heading row updates every heading of that level.</footer>
    </div>
  )
}
