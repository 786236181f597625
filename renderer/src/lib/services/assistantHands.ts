// What the assistant can have done by areas that come and go: each provides its own part, and what nobody provides is refused.

export interface AssistantHands {
  /** False: no mailbox is connected. */
  hasMailbox(): Promise<boolean>
  /** Opens a draft that the user sends; false while another mail is being written. */
  composeMail(draft: { to: string[]; subject: string; body: string }): Promise<boolean>
  /** The list on the screen is read again: messages have moved. */
  refreshMail(): Promise<void>
  /** The number of the message that is open in Mail. */
  openMail(): Promise<number | null>
  /** Puts the text into the composer of a conversation that the user has; false when they have none of that id. */
  draftMessage(conversationId: string, text: string): boolean
  /** Begins a browsing run in the web panel; false when it could not begin. */
  browse(task: string): Promise<boolean>
  /** Opens the widget's own AI with this wish filled in; false when its kind has none. */
  askWidgetAi(widgetId: string, intent: string): boolean
}

const hands: Partial<AssistantHands> = {}
export function provideAssistantHands(part: Partial<AssistantHands>) {
  Object.assign(hands, part)
}
export const assistantHands = (): Readonly<Partial<AssistantHands>> => hands
