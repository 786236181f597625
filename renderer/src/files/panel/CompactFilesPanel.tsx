import { FilesPanel } from './FilesPanel.tsx'

/** The panel's list as one piece of a page. */
export const CompactFilesPanel = () => <FilesPanel host="tile" />
