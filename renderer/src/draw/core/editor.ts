// What tools, commands, panels and dialogs are given of an open drawing.
import type { StoreApi } from 'zustand'
import type { DrawDocV2, DrawNode, DrawPoint } from '../../../../shared/draw/doc/types.ts'
import type { DrawHistory } from './history.ts'
import type { DrawServices } from './services.ts'
import type { DrawStudioState } from './state.ts'

type Patch = Partial<DrawStudioState>

/**
 * Tools and commands read `get()`, and change the drawing through `history` alone: `commit(doc, label)` for a step,
 * `begin(label)` for one that is shown while it is being made.
 */
export interface DrawEditor extends DrawServices {
  readonly store: StoreApi<DrawStudioState>
  readonly history: DrawHistory
  get(): DrawStudioState
  set(patch: Patch | ((state: DrawStudioState) => Patch)): void
  doc(): DrawDocV2
  /** The line at the foot of the studio. */
  status(text: string | null): void
  /** The same while slow work runs. */
  busy(text: string | null): void
  /** Selects objects as a whole. */
  select(ids: readonly string[]): void
  setTool(id: string): void
  /** An id without a command does nothing. Commands say themselves why they cannot act. */
  run(commandId: string, argument?: unknown): void
  /** Keeps the painted pixels of a layer as a step. */
  commitRaster(layerId: string): Promise<void>
  /** When every stroke that was painted is part of the drawing, and every cut is done. */
  settle(): Promise<void>
  /** Nothing of that is under way. */
  readonly isSettled: boolean
  /** What will have changed the drawing by then: undo and whoever closes it wait. */
  waitFor(work: Promise<unknown>): Promise<void>
  /** The topmost object at a point, groups as a whole; the other one finds the innermost. */
  hitTest(point: DrawPoint): DrawNode | undefined
  hitTestDeep(point: DrawPoint): DrawNode | undefined
}
