// How a work item's changes travel between devices.
export type WorkItemSyncEvent =
  | { type: 'create'; snapshot: Record<string, unknown>; orgId: string | null }
  | { type: 'attr'; id: string; attr: string; value: unknown }
  | { type: 'trash'; id: string; trashed: boolean }

/** `parked-epoch`: stored, but written by a newer version and left alone until this one is updated. */
export type RemoteVerdict = 'not-work-item' | 'parked-epoch' | 'applied'
