// What the assistant does for menus all over the window. Its own area provides it; until then menus offer nothing of it.

export interface TextForAssistant {
  text: string
  /** Of the widget that the text came from. */
  widgetId?: string
  widgetKind?: string
}
export interface AssistantServices {
  /** Puts the text or the widget into the conversation, ready to be asked about. */
  ask(about: TextForAssistant): unknown
  /** Begins a new conversation about the whole workspace with this message and shows it. False while an answer is still coming. */
  begin?(message: string): boolean
  /** Works on the text and offers the result before anything changes. */
  transform(request: TextForAssistant & { label: string; instruction: string; awaitsInput: boolean }): unknown
}

let services: AssistantServices | null = null
export function provideAssistant(next: AssistantServices | null) {
  services = next
}
export const assistant = (): AssistantServices | null => services
