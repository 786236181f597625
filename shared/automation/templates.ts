/** What a starter template has added to the workspace. */
export interface TemplateItem {
  type: 'table' | 'report' | 'flow' | 'knowledge'
  id: string
  title: string
}
export interface TemplateOutcome {
  ok: boolean
  /** As far as it came. */
  created: TemplateItem[]
  error?: string
}
