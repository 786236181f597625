// Art as a model describes it: a few simple shapes with plain colours, drawn for an artboard of a given size.
export type SceneShape =
  | { kind: 'rect'; x: number; y: number; w: number; h: number; radius?: number }
  | { kind: 'ellipse'; cx: number; cy: number; rx: number; ry: number }
  | { kind: 'polygon'; cx: number; cy: number; r: number; sides: number }
  | { kind: 'star'; cx: number; cy: number; r: number; points: number; innerRatio?: number }
  | { kind: 'line'; x1: number; y1: number; x2: number; y2: number }
  | { kind: 'path'; d: string }
export interface SceneNode {
  shape: SceneShape
  name?: string
  /** Digits with "#", or "none". */
  fill?: string
  stroke?: { color: string; width: number }
  opacity?: number
}
export interface SceneGroup {
  name?: string
  children: SceneNode[]
}
export interface DrawScene {
  name: string
  /** The first one lies at the bottom. */
  items: (SceneNode | SceneGroup)[]
}
export interface SceneProblem {
  /** "items[3].shape.w"; empty for the whole. */
  at: string
  why: string
}
export const SCENE_LIMITS = {
  items: 200,
  children: 200,
  nodes: 400,
  coordinate: 100_000,
  stroke: 500,
  name: 80,
  reply: 400_000,
  points: 5000,
}
