// What a widget built from a description may read and change.

export interface WidgetInput {
  id: string
  kind: string
  title: string
  text: string
  via: 'wire' | 'mention'
  table?: {
    id: string
    columns: { id: string; label: string; type: string }[]
    rows: { id: string; cells: Record<string, unknown> }[]
    /** All there are. */
    rowCount: number
    truncated: boolean
  }
}

export interface WidgetActionScope {
  tableIds: string[]
  taskIds: string[]
  deskId: string | null
}

/** One in the user's own library. */
export interface CustomWidgetRecord {
  id: string
  name: string
  /** The description it was made from. */
  spec: string
  code: string
  icon: string
  /** It may reach the internet. */
  net: boolean
  width: number
  height: number
  createdAt: number
  updatedAt: number
  useCount: number
}
