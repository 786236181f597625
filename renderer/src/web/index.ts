export { BrowserBar, whereTo } from './view/BrowserBar.tsx'
export { BrowserView } from './view/BrowserView.tsx'
export { SiteSlot } from './view/SiteSlot.tsx'
export { type Browser, useBrowser } from './view/useBrowser.ts'
