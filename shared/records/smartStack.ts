/** Widgets of a desk that serve one sub-goal. */
export interface SmartStackGroup {
  name: string
  /** Two or more, each in one group only. */
  widgetIds: string[]
  reason: string
}
