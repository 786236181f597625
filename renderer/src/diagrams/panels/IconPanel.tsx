// The glyph that a shape shows.
import { type KeyboardEvent, useState } from 'react'
import { ICON_NAMES, SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { setNodes } from '../actions/shapes.ts'
import type { DiagramContext } from '../editor/context.ts'
import { commonValue, useChosen } from '../ribbon/chosen.ts'
import styles from './panels.module.css'

const MOST = 12
const nameIn = (text: string) => text.trim().replace(/\s+/g, '_')

export function IconNameField({ value, onChange }: { value: string; onChange: (name: string) => void }) {
  const [text, setText] = useState(value)
  const query = nameIn(text).toLowerCase()
  const found = query && query !== value ? ICON_NAMES.filter((name) => name.includes(query)).slice(0, MOST) : []
  const onKeyDown = (event: KeyboardEvent) => {
    event.stopPropagation()
    if (event.key === 'Enter') onChange(nameIn(text))
  }
  return (
    <>
      <div className={styles.icon}>
        {value && <SymbolIcon name={value} size={20} />}
        <input
          className="zv-field"
          placeholder="search icons"
          value={text}
          onKeyDown={onKeyDown}
          onChange={(event) => setText(event.target.value)}
        />
        {value && <IconButton icon="close" label="Remove icon" small onClick={() => onChange('')} />}
      </div>
      <div className={join(styles.shapes, styles.icons)}>
        {found.map((name) => (
          <button key={name} type="button" aria-label={name.replaceAll('_', ' ')} data-tip={name} onClick={() => onChange(name)}>
            <SymbolIcon name={name} size={20} />
          </button>
        ))}
      </div>
    </>
  )
}

export function IconPanel({ context }: { context: DiagramContext }) {
  const { nodes } = useChosen()
  if (!nodes.length) return <p className={styles.count}>Select a shape first.</p>
  const icon = commonValue(nodes, (node) => node.icon) ?? ''
  return (
    <fieldset disabled={context.readOnly} className={styles.library}>
      <IconNameField key={icon} value={icon} onChange={(name) => setNodes(context.session, { icon: name || undefined })} />
    </fieldset>
  )
}
