// Documents as full pages, and the pieces that show their state elsewhere too.
export { DocFiledInChip } from './DocFiledInChip.tsx'
export { DocumentConflictBanner } from './DocumentConflictBanner.tsx'
export { DocumentView } from './DocumentView.tsx'
export { VersionList } from './DocVersionHistory.tsx'
export { type HubGroup, type HubSize, type HubTemplate, SizesHub, type SizesHubProps } from './hub/SizesHub.tsx'
export { OfficeDocWidget } from './OfficeDocWidget.tsx'
export { WidgetFileView } from './WidgetFileView.tsx'
