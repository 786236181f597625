// What the assistant does for menus all over the window. Its own area provides it; until then menus offer nothing of it.
import type { ReactNode } from 'react'
import type { ResearchOptions } from '../../../../shared/ai/research.ts'

export interface TextForAssistant {
  text: string
  /** Of the widget that the text came from. */
  widgetId?: string
  widgetKind?: string
  /** The web page that the text came from. */
  page?: { title: string; address: string }
}
export interface TextToTransform extends TextForAssistant {
  label: string
  instruction: string
  /** The user still says what they want before anything runs. */
  awaitsInput: boolean
  /** The text is all that the widget holds, not a part of it. */
  wholeContent?: boolean
  /** In place of rewriting the text: what is made of the instruction alone. */
  make?(instruction: string, sources?: ResearchOptions): Promise<string>
  /** Things of the workspace and of the web can be added to the instruction. */
  takesSources?: boolean
  /** For results that are more than plain text. */
  show?(result: string): ReactNode
  /** In place of writing it into the widget. Answers why it could not be written. */
  apply?(result: string): Promise<string | null>
  /** For text that came from a page: there it cannot be written. */
  addToDesk?(result: string): unknown
}
export interface AssistantServices {
  /** Puts the text or the widget into the conversation, ready to be asked about. */
  ask(about: TextForAssistant): unknown
  /**
   * Begins a new conversation with this message and shows it: about the desk that is given, or about the whole workspace. False while
   * an answer is still coming, or when nobody could answer.
   */
  begin?(message: string, deskId?: string | null): boolean
  /** Works on the text and offers the result before anything changes. */
  transform(request: TextToTransform): unknown
}

let services: AssistantServices | null = null
export function provideAssistant(next: AssistantServices | null) {
  services = next
}
export const assistant = (): AssistantServices | null => services
