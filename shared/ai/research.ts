// What the user can add to a request: things of their own, and what the web says.

export interface ResearchOptions {
  /** The attached cards: `widget:` or `file:` and the id. */
  contextIds?: string[]
  /** The desk that the attached widgets stand on. */
  taskId?: string
  /** Search the web for it first. */
  research?: boolean
}
export interface WebResearchSource {
  n: number
  title: string
  url: string
  domain: string
  /** The page was read, not only its short description. */
  read: boolean
}
