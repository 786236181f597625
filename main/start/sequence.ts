// The one ordered list of what happens once the platform is ready. Each step stands in a `*.start.ts` beside its
// service and is loaded when its turn comes, so that what nobody needs yet costs the start nothing.
export interface Step {
  /** Below `main/`, without `.start.ts`. */
  file: string
  /** The function that the file exports. */
  run: string
  /** Milliseconds after the start; absent: at once, in this order. */
  after?: number
  /** Repeats in milliseconds. */
  every?: number
  /** Its timers don't keep the process alive. */
  idle?: boolean
}

const SECOND = 1000
const MINUTE = 60 * SECOND

/** Before the window opens: what the page's first calls lean on. */
export const beforeWindow: readonly Step[] = [
  { file: 'web/drm/drm', run: 'startPlaybackProbe' },
  { file: 'ai/setup/localAi', run: 'startLocalAi' },
  { file: 'menus/webMenu', run: 'startWebMenus' },
  { file: 'web/sessions/persistence', run: 'startSessionPersistence' },
  { file: 'web/extensions', run: 'restoreExtensions' },
  { file: 'window/popups', run: 'startDeskPopups' },
  { file: 'window/permissions', run: 'startPermissionPolicy' },
  { file: 'knowledge/content/resolvers', run: 'setWidgetResolvers' },
  { file: 'calls/calls', run: 'startCalls' },
  { file: 'schemes/schemes', run: 'startSchemes' },
  { file: 'calls/calls', run: 'prepareFirstCalls' },
]

/** While the window paints and after it. What brings large packages along waits until it has painted. */
export const afterWindow: readonly Step[] = [
  { file: 'menus/appMenu', run: 'startAppMenu' },
  { file: 'upkeep/backups', run: 'backUpOnLaunch', after: 2 * SECOND },
  // What fell due meanwhile is told once, so the window has to be there to show it.
  { file: 'notifications/scheduler', run: 'startNotificationScheduler', after: 8 * SECOND },
  { file: 'localApi/localApi', run: 'initApiServer', after: 2 * SECOND },
  { file: 'knowledge/chunks/sweep', run: 'followChanges' },
  { file: 'calendar/sync', run: 'startCalendarSync', after: 3 * SECOND },
  { file: 'mail/sync', run: 'startMailSync', after: 3 * SECOND },
  { file: 'web/focusTracker', run: 'startFocusTracker', after: 2 * SECOND },
  { file: 'web/activity/tracker', run: 'startActivityTracker', after: 2 * SECOND },
  { file: 'update/updater', run: 'startUpdater', after: 4 * SECOND },
  { file: 'sharing/live', run: 'noteLiveDesks', after: 4 * SECOND },
  { file: 'sharing/live', run: 'announceLiveDesks', after: 15 * SECOND, every: 15 * SECOND, idle: true },
  { file: 'upkeep/widgetFiles', run: 'fileWidgets', after: 8 * SECOND },
  { file: 'upkeep/titles', run: 'nameUntitled', after: 12 * SECOND },
  { file: 'knowledge/chunks/sweep', run: 'sweepChunkIndex', after: 12 * SECOND },
  { file: 'automation/schedule', run: 'followWorkspaceEvents' },
  { file: 'automation/schedule', run: 'runDueAutomation', after: 20 * SECOND },
  { file: 'automation/schedule', run: 'runDueAutomation', after: 5 * MINUTE, every: 5 * MINUTE },
  { file: 'upkeep/retention', run: 'sweepRetention', after: 30 * SECOND },
  { file: 'meetings/audio', run: 'sweepRecordings', after: 35 * SECOND },
  { file: 'meetings/systemSound', run: 'withdrawSystemSound', after: 5 * SECOND },
  { file: 'upkeep/backups', run: 'checkWorkspaceFile', after: 40 * SECOND },
  { file: 'ai/setup/passes', run: 'runLocalAiPasses', after: 45 * SECOND, every: 5 * MINUTE, idle: true },
]
