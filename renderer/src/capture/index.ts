// The panel that files a thought, for every place where one can be written down.
export { CaptureFilingPanel, type CaptureFilingPanelProps } from './CaptureFilingPanel.tsx'
