// What a button of a TapBoard does.
export type TapBoardModifier = 'cmd' | 'shift' | 'option' | 'control' | 'fn'

export type TapBoardStep =
  /** The name of a program, or a path. */
  | { type: 'open-app'; target: string }
  | { type: 'open-url'; url: string }
  | { type: 'key-combo'; key: string; modifiers: TapBoardModifier[] }
  | { type: 'type-text'; text: string }
  | { type: 'media-key'; key: 'play-pause' | 'next' | 'previous' | 'volume-up' | 'volume-down' | 'mute' }
  | { type: 'set-volume'; level: number }
  | { type: 'run-shell'; command: string; timeoutMs?: number }
  | { type: 'delay'; ms: number }

export type TapBoardAction = TapBoardStep | { type: 'multi-step'; steps: TapBoardStep[] }
