// A window of ours with its page, as the platform's own files know it.
import type { AppWindow } from './contract.ts'
import type { Channel } from './pipe.ts'

export interface OpenWindow extends AppWindow {
  readonly targetId: string
  readonly page: Channel
  readonly mainFrame: string
  /** Resolves once the page has saved what it holds; at most `wait` milliseconds later. */
  flush(wait: number): Promise<void>
}
