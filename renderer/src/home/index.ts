// What other areas take from home: its cards about the user's work, and its radar.
export { AnalyticsCard } from './cards/AnalyticsCard.tsx'
export { documentLook } from './cards/documentLook.ts'
export { StartHereCard } from './cards/StartHereCard.tsx'
export type { KpiTile } from './cards/workStats.ts'
export { RadarSuggestionsList } from './radar/RadarSuggestionsList.tsx'
export { useRadarStore } from './radar/radarStore.ts'
export {
  listDeskChoices,
  listDriveFolders,
  localDateKey,
  openStandupTarget,
  standupCountsLine,
  standupTitle,
} from './radar/standup.ts'
