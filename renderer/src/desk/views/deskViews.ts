// Other ways to look at a desk than the canvas. Those listed here cover the canvas; the tiles arrange its own frames anew.
import { type ComponentType, createElement, lazy, Suspense } from 'react'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { type DeskViewMode, useDeskViewMode } from '../stores/viewMode.ts'
import type { DataLayout } from './data/DeskDataViews.tsx'

const DeskDataViews = lazy(async () => ({ default: (await import('./data/DeskDataViews.tsx')).DeskDataViews }))
const FocusView = lazy(async () => ({ default: (await import('./focus/FocusView.tsx')).FocusView }))
const DeskBoard = lazy(async () => ({ default: (await import('./board/DeskBoard.tsx')).DeskBoard }))

function useLoadedDesk() {
  const deskId = useWidgetStore((state) => state.layoutHydratedFor)
  const widgets = useWidgetStore((state) => state.widgets)
  return deskId ? { taskId: deskId, widgets } : null
}

function Data() {
  const desk = useLoadedDesk()
  const layout = useDeskViewMode(desk?.taskId ?? '') as DataLayout
  return desk && createElement(Suspense, null, createElement(DeskDataViews, { ...desk, layout }))
}

function Board() {
  const desk = useLoadedDesk()
  return desk && createElement(Suspense, null, createElement(DeskBoard, { ...desk, key: desk.taskId }))
}

function Focus() {
  const desk = useLoadedDesk()
  return desk && createElement(Suspense, null, createElement(FocusView, { ...desk, key: desk.taskId }))
}

const covering: Partial<Record<DeskViewMode, ComponentType>> = {
  focus: Focus,
  columns: Board,
  list: Data,
  table: Data,
  gallery: Data,
  compact: Data,
}

/** What covers the canvas of this desk; null while the canvas itself shows. */
export function useDeskView(deskId: string): ComponentType | null {
  return covering[useDeskViewMode(deskId)] ?? null
}
