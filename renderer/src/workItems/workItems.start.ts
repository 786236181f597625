/*
 * Reads the item list and connects the ends of focus sessions and time blocks to the offers to
 * close an item. Both connections pass the reference on as a work item and give back the function
 * that ends them.
 */
import { onFocusFinished } from '../lib/stores/focusSession.ts'
import { onBlockDone } from '../lib/stores/timeBlocks.ts'
import { useWorkItemStore } from '../lib/stores/workItems.ts'
import { useCompletionOfferStore } from './completionOffers.ts'

export function loadWorkItems() {
  return useWorkItemStore.getState().refresh()
}

export function offerToCloseAfterFocus(): () => void {
  return onFocusFinished((targetRef) =>
    useCompletionOfferStore.getState().observe({ kind: 'focus_finished', targetKind: 'work_item', targetRef }),
  )
}

export function offerToCloseAfterBlock(): () => void {
  return onBlockDone((targetRef) =>
    useCompletionOfferStore.getState().observe({ kind: 'block_completed', targetKind: 'work_item', targetRef }),
  )
}
