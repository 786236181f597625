// Work items: nodes with extra attributes.
import type { Node } from './node.ts'

/** A work item, or a focus task (a task below a desk), which the same lists show. */
export interface WorkItem extends Node {
  kind: 'work_item' | 'task'
}

/** Older names of the intent classes, in the order in which stored ones are rewritten. */
export const LEGACY_INTENT_CLASS_MAP = {
  action: 'to_do',
  review: 'to_review',
  scheduling: 'to_meet',
  fyi: 'to_know',
  acknowledgment: 'to_respond',
  direct: 'to_respond',
  discussion: 'to_discuss',
  loose_thought: 'to_remember',
} as const
