// Everything that can be put on a page: shapes, icons and pictures.
import { type DragEvent, useMemo, useState } from 'react'
import { getShape, isShapeId, SHAPE_CATEGORIES, SHAPE_LIST, searchShapes, shapesInCategory } from '../../../../shared/diagrams/registry.ts'
import type { ShapeDefinition } from '../../../../shared/diagrams/shapes/kit.ts'
import { ICON_NAMES, SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { TextField } from '../../lib/kit/Field.tsx'
import { join } from '../../lib/kit/join.ts'
import { readStored, writeStored } from '../../lib/storeKit/stored.ts'
import { addImageUrl, pickImage } from '../actions/interchange.ts'
import { addIcon, addShape } from '../actions/shapes.ts'
import { ShapeThumbnail } from '../canvas/ShapeThumbnail.tsx'
import type { DiagramContext } from '../editor/context.ts'
import { useDiagramAtRest } from '../editor/session.ts'
import styles from './panels.module.css'

export const SHAPE_DRAG_TYPE = 'application/x-ombrix-shape'
export const ICON_DRAG_TYPE = 'application/x-ombrix-icon'

const FAVOURITES = 'ombrix.diagram.favouriteShapes'
const OPEN = 'ombrix.diagram.openCategories'
const MOST_ICONS = 240

const drag = (type: string, value: string) => (event: DragEvent) => {
  event.dataTransfer.setData(type, value)
  event.dataTransfer.effectAllowed = 'copy'
}

/** A stored set of words. */
function useStoredSet(key: string, first: readonly string[]): [readonly string[], (word: string) => void] {
  const [words, setWords] = useState<readonly string[]>(() => {
    const stored = readStored(key)
    return Array.isArray(stored) ? stored.filter((word) => typeof word === 'string') : first
  })
  const toggle = (word: string) => {
    const next = words.includes(word) ? words.filter((one) => one !== word) : [...words, word]
    setWords(next)
    writeStored(key, next)
  }
  return [words, toggle]
}
const NONE: readonly string[] = []
const FIRST_OPEN = ['Flowchart']

interface SearchProps {
  placeholder: string
  value: string
  onChange: (value: string) => void
}
const Search = ({ placeholder, value, onChange }: SearchProps) => (
  <input
    type="search"
    className="zv-field"
    placeholder={placeholder}
    aria-label={placeholder}
    value={value}
    onChange={(event) => onChange(event.target.value)}
    onKeyDown={(event) => event.key !== 'Escape' && event.stopPropagation()}
  />
)

function ShapeLibraryTab({ context }: { context: DiagramContext }) {
  const { session, readOnly } = context
  const themeId = useDiagramAtRest(({ body }) => body.settings?.theme)
  const [query, setQuery] = useState('')
  const [favourites, toggleFavourite] = useStoredSet(FAVOURITES, NONE)
  const [open, toggleOpen] = useStoredSet(OPEN, FIRST_OPEN)
  const found = useMemo(() => (query.trim() ? searchShapes(query) : null), [query])

  const grid = (shapes: readonly ShapeDefinition[]) => (
    <div className={styles.shapes}>
      {shapes.map((shape) => (
        <button
          key={shape.id}
          type="button"
          aria-label={shape.label}
          data-tip={shape.label}
          disabled={readOnly}
          draggable={!readOnly}
          onDragStart={drag(SHAPE_DRAG_TYPE, shape.id)}
          onClick={() => addShape(session, shape.id)}
          onContextMenu={(event) => {
            event.preventDefault()
            toggleFavourite(shape.id)
          }}
        >
          <ShapeThumbnail shape={shape} themeId={themeId} />
          {favourites.includes(shape.id) && <SymbolIcon name="star" size={11} filled className={styles.star ?? ''} />}
        </button>
      ))}
    </div>
  )
  return (
    <>
      <Search placeholder={`Search ${SHAPE_LIST.length} shapes`} value={query} onChange={setQuery} />
      {found ? (
        <>
          <p className={styles.count}>
            {found.length ? `${found.length} match${found.length === 1 ? '' : 'es'}` : `No shapes match “${query}”. Try the Icons tab.`}
          </p>
          {grid(found)}
        </>
      ) : (
        <>
          {favourites.some(isShapeId) && (
            <>
              <h3>Favourites</h3>
              {grid(favourites.filter(isShapeId).map(getShape))}
            </>
          )}
          {SHAPE_CATEGORIES.map((category) => {
            const shapes = shapesInCategory(category)
            const isOpen = open.includes(category)
            return shapes.length ? (
              <section key={category}>
                <button type="button" className={styles.category} aria-expanded={isOpen} onClick={() => toggleOpen(category)}>
                  <SymbolIcon name={isOpen ? 'expand_more' : 'chevron_right'} size={16} />
                  {category}
                  <small>{shapes.length}</small>
                </button>
                {isOpen && grid(shapes)}
              </section>
            ) : null
          })}
          <p className={styles.count}>Right-click a shape to add it to Favourites. Drag to place it exactly.</p>
        </>
      )}
    </>
  )
}

function IconLibraryTab({ context }: { context: DiagramContext }) {
  const [query, setQuery] = useState('')
  const word = query.trim().toLowerCase().replace(/\s+/g, '_')
  const found = useMemo(() => ICON_NAMES.filter((name) => name.includes(word)), [word])
  const shown = found.slice(0, MOST_ICONS)
  return (
    <>
      <Search placeholder={`Search ${ICON_NAMES.length.toLocaleString()} icons`} value={query} onChange={setQuery} />
      <p className={styles.count}>
        {found.length.toLocaleString()} icon{found.length === 1 ? '' : 's'}
        {found.length > MOST_ICONS && ` · showing ${MOST_ICONS}, refine the search`}
      </p>
      <div className={join(styles.shapes, styles.icons)}>
        {shown.map((name) => (
          <button
            key={name}
            type="button"
            aria-label={name.replaceAll('_', ' ')}
            data-tip={name.replaceAll('_', ' ')}
            disabled={context.readOnly}
            draggable={!context.readOnly}
            onDragStart={drag(ICON_DRAG_TYPE, name)}
            onClick={() => addIcon(context.session, name)}
          >
            <SymbolIcon name={name} size={20} />
          </button>
        ))}
      </div>
    </>
  )
}

function ImageLibraryTab({ context }: { context: DiagramContext }) {
  const { session, readOnly } = context
  const [address, setAddress] = useState('')
  const [error, setError] = useState('')
  const add = () => {
    const url = address.trim()
    if (!url) return
    if (!/^(https?:|data:image\/)/i.test(url)) return setError('Use an http(s) link to an image.')
    setError('')
    setAddress('')
    void addImageUrl(session, url)
  }
  return (
    <>
      <Button icon="upload" disabled={readOnly} onClick={() => void pickImage(session)}>
        Upload images
      </Button>
      <TextField
        label="Or add from a link"
        placeholder="https://example.org/picture.png"
        value={address}
        error={error}
        disabled={readOnly}
        onChange={setAddress}
        onKeyDown={(event) => {
          if (event.key !== 'Escape') event.stopPropagation()
          if (event.key === 'Enter') add()
        }}
      />
      <Button disabled={readOnly || !address.trim()} onClick={add}>
        Add
      </Button>
      <p className={styles.count}>
        You can also drag image files onto the canvas, or paste an image. Images up to 2.5 MB are stored inside the diagram.
      </p>
    </>
  )
}

const TABS = [
  ['shapes', 'Shapes', 'category', ShapeLibraryTab],
  ['icons', 'Icons', 'emoji_symbols', IconLibraryTab],
  ['images', 'Images', 'image', ImageLibraryTab],
] as const

export function LibraryPanel({ context }: { context: DiagramContext }) {
  const [tab, setTab] = useState<string>('shapes')
  const Body = TABS.find(([id]) => id === tab)?.[3] ?? ShapeLibraryTab
  return (
    <div className={styles.library}>
      <div role="tablist" aria-label="Library" className={styles.tabs}>
        {TABS.map(([id, label, icon]) => (
          <button key={id} type="button" role="tab" aria-selected={id === tab} onClick={() => setTab(id)}>
            <SymbolIcon name={icon} size={16} />
            {label}
          </button>
        ))}
      </div>
      <Body context={context} />
    </div>
  )
}
