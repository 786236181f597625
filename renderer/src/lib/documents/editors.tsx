// Which editor opens which type of document. An `editors.tsx` in any area exports `editors`, a list of these.
import { type ComponentType, type LazyExoticComponent, lazy } from 'react'
import type { OfficeFile } from '../../../../bridge/families/office.ts'
import type { ShownCells } from '../../../../shared/interchange/cells/look.ts'
import type { DocType } from '../../../../shared/records/document.ts'
import type { NewBody } from '../documentSaver/documentSaver.ts'
import { loadOnce } from '../loadOnce.ts'
import type { DocumentActions } from './actions.ts'
import type { LiveEditing } from './liveEditing.ts'
import type { SidePaneContent } from './panes.ts'

export interface DocumentEditorProps {
  documentId: string
  /** As it was opened. Another body comes with a new editor. */
  body: unknown
  title: string
  /** After every change: the whole new body, or a function that puts it together when it is saved. */
  onChange: (body: NewBody) => void
  /** For the File menu. Absent where the document has no life of its own, as in a snippet. */
  documentOps?: DocumentActions | undefined
  readOnly?: boolean
  /** One slide or page alone, as a saved piece has it. */
  single?: boolean
  /** On a desk there is less room, and the canvas has a zoom of its own. */
  onDesk?: boolean
  /** Several people write in it: their changes come in, and undo takes back one's own. */
  live?: LiveEditing | undefined
  /** Panes that belong to the document rather than to its editor, such as its versions. */
  panes?: readonly SidePaneContent[]
}

export interface DocumentEditorEntry {
  docType: DocType
  /** `() => import('./SheetEditor.tsx')`, whose default export fills the room it is given. */
  load: () => Promise<{ default: ComponentType<DocumentEditorProps> }>
  /** The document to look at only, as it stands inside another one. */
  output?: () => Promise<{ default: ComponentType<DocumentOutputProps> }>
  /** What it shows, where that is a table: at most so many rows, and how many there are. */
  cells?: (body: unknown, most: number) => Promise<(ShownCells & { count: number }) | null>
  /** The body of a document made of a file of another program. */
  bodyOfFile?: (file: OfficeFile) => Promise<unknown>
}

/** Height divided by width, or the height that the content takes. */
export type NaturalShape = { aspect: number } | { height: number }

export interface DocumentOutputProps {
  body: unknown
  title: string
  /** Of the place, in style lengths. */
  width: number
  onShape: (shape: NaturalShape) => void
}

const files = import.meta.glob<{ editors?: DocumentEditorEntry[] }>('../../**/editors.tsx', { eager: true })
interface Known extends DocumentEditorEntry {
  component: LazyExoticComponent<ComponentType<DocumentEditorProps>>
  Output?: LazyExoticComponent<ComponentType<DocumentOutputProps>>
}
let known: Map<DocType, Known> | undefined

// Read at the first question, not while the files still load each other.
export function documentEditorOf(docType: DocType): Known | undefined {
  known ??= new Map(
    Object.values(files)
      .flatMap(({ editors }) => editors ?? [])
      .map((entry) => {
        const { load, loadForPicture } = loadOnce(entry.load)
        return [entry.docType, { ...entry, load, component: lazy(loadForPicture), ...(entry.output && { Output: lazy(entry.output) }) }]
      }),
  )
  return known.get(docType)
}
