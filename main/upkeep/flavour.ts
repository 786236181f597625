// Which flavour of the program runs. Asked before the data folder is chosen, so it leans on nothing.
export type Flavour = 'office' | 'preview' | 'standard'

const PREVIEW_NAMES = ['ombridesk 4 preview', 'ombridesk3preview']

export interface BuildFacts {
  OMBRI_APP?: string
  execPath: string
  appName: string
}

export function detectOfficeBuild({ OMBRI_APP, execPath, appName }: BuildFacts): boolean {
  return OMBRI_APP?.toLowerCase() === 'office' || execPath.toLowerCase().includes('ombrioffice') || appName.toLowerCase().includes('office')
}

export function detectPreviewBuild({ OMBRI_APP, execPath, appName }: BuildFacts): boolean {
  const path = execPath.toLowerCase()
  return (
    ['preview3', 'preview4'].includes(OMBRI_APP?.toLowerCase() ?? '') ||
    PREVIEW_NAMES.some((name) => path.includes(name)) ||
    appName.toLowerCase().includes('preview')
  )
}

export function detectFlavour(facts: BuildFacts): Flavour {
  if (detectOfficeBuild(facts)) return 'office'
  return detectPreviewBuild(facts) ? 'preview' : 'standard'
}

export function productDisplayName(flavour: Flavour): string {
  return { office: 'OmbrixOffice', preview: 'OmbrixDesk 4 Preview', standard: 'OmbrixDesk' }[flavour]
}
