// The browser's element for foreign sites, as far as it is used.
export interface Controlled extends HTMLElement {
  src: string
  back(): void
  forward(): void
  reload(): void
  stop(): void
  print(): void
  setZoom(factor: number): Promise<void>
  setZoomMode(mode: 'per-origin' | 'per-view'): Promise<void>
  canGoBack(): Promise<boolean>
  canGoForward(): Promise<boolean>
  clearData?(since: { since: number }, kinds: Record<string, boolean>): Promise<void>
  getAudioState?(): Promise<boolean>
  setAudioMuted?(muted: boolean): void
}
export interface PermissionRequest extends Event {
  readonly permission: string
  readonly request: { readonly url?: string; allow(): void; deny(): void }
}
export interface SiteDialog extends Event {
  readonly messageType: 'alert' | 'confirm' | 'prompt'
  readonly messageText: string
  readonly defaultPromptText: string
  readonly dialog: { ok(text?: string): void; cancel(): void }
}
export interface NewWindow extends Event {
  readonly targetUrl: string
  readonly name: string
  readonly initialWidth: number
  readonly initialHeight: number
  readonly windowOpenDisposition: string
  readonly window: { attach(element: HTMLElement): void; discard(): void }
}

/** Only the installed page has the element; elsewhere it is an unknown tag. */
export function isControlled(): boolean {
  return 'HTMLControlledFrameElement' in globalThis || 'canGoBack' in document.createElement('controlledframe')
}
