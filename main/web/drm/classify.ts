// Why protected video does not play, made out from what a page reports. Reports are a stranger's words: each field is checked and cut.
import { isObject } from '../../../shared/records/common.ts'

export type ModuleState = 'installing' | 'ready' | 'failed' | 'unsupported'
export interface ModuleStatus {
  state: ModuleState
  version: string | null
  error: string | null
}
export type VmpState = 'production' | 'none' | 'development' | 'unknown'
export type DrmEvidence =
  | { kind: 'mksa-rejected'; keySystem: string; name: string; message: string }
  | { kind: 'licence-failed'; how: 'update-rejected' | 'no-licence' | 'key-status'; status: string; message: string }
  | { kind: 'site-error'; site: 'netflix'; code: string }
export interface DrmVerdict {
  reason: 'widevine-missing' | 'vmp-refused' | 'licence-error'
  detail: string
}

export const WIDEVINE_KEY_SYSTEM = 'com.widevine.alpha'
export const isWidevineKeySystem = (keySystem: unknown): boolean =>
  typeof keySystem === 'string' && (keySystem === WIDEVINE_KEY_SYSTEM || keySystem.startsWith(`${WIDEVINE_KEY_SYSTEM}.`))

/** As the site shows them on its error screens. */
export const NETFLIX_CODE_SOURCE = '\\bM(7\\d{3})-(\\d{4})(?:-[A-Z0-9]{1,8})?\\b'
export const NETFLIX_WIDEVINE_FAMILIES = ['7701', '7702', '7703']
export const NETFLIX_LICENCE_FAMILIES = ['7121']
export const NETFLIX_DRM_FAMILIES = [...NETFLIX_WIDEVINE_FAMILIES, ...NETFLIX_LICENCE_FAMILIES]

export function parseVmpMarker(raw: string | null): VmpState {
  try {
    const read: unknown = JSON.parse(raw ?? '')
    const vmp = isObject(read) ? read.vmp : null
    return vmp === 'production' || vmp === 'none' || vmp === 'development' ? vmp : 'unknown'
  } catch {
    return 'unknown'
  }
}

const clip = (value: unknown, most: number): string => (typeof value === 'string' ? value.slice(0, most) : '')
const HOWS = ['update-rejected', 'no-licence', 'key-status'] as const

export function readEvidence(raw: unknown): DrmEvidence | null {
  if (!isObject(raw)) return null
  const message = clip(raw.message, 200)
  if (raw.kind === 'mksa-rejected') {
    const keySystem = clip(raw.keySystem, 80)
    return isWidevineKeySystem(keySystem) ? { kind: 'mksa-rejected', keySystem, name: clip(raw.name, 60), message } : null
  }
  if (raw.kind === 'licence-failed') {
    const how = HOWS.find((one) => one === raw.how)
    return how ? { kind: 'licence-failed', how, status: clip(raw.status, 40), message } : null
  }
  const code = clip(raw.code, 40)
  return raw.kind === 'site-error' && raw.site === 'netflix' && familyOf(code) ? { kind: 'site-error', site: 'netflix', code } : null
}

function familyOf(code: string): string | null {
  const family = new RegExp(NETFLIX_CODE_SOURCE).exec(code)?.[1]
  return family && NETFLIX_DRM_FAMILIES.includes(family) ? family : null
}

function moduleClause({ state, error }: ModuleStatus): string {
  if (state === 'installing') return 'Widevine is still downloading'
  if (state === 'failed') return `Widevine could not be installed${error ? `: ${error}` : ''}`
  return state === 'unsupported' ? 'this copy of OmbrixDesk has no Widevine' : 'Widevine is missing'
}

export function classifyDrm(evidence: DrmEvidence, { cdm, vmp }: { cdm: ModuleStatus; vmp: VmpState }): DrmVerdict | null {
  const code = evidence.kind === 'site-error' ? `Netflix error ${evidence.code}` : ''
  if (cdm.state !== 'ready') return { reason: 'widevine-missing', detail: [code, moduleClause(cdm)].filter(Boolean).join('; ') }
  if (evidence.kind === 'mksa-rejected') return null
  const reason = vmp === 'none' || vmp === 'development' ? 'vmp-refused' : 'licence-error'
  if (evidence.kind === 'site-error') return { reason, detail: code }
  if (evidence.how === 'no-licence') return { reason, detail: 'no licence arrived' }
  if (evidence.how === 'update-rejected') return { reason, detail: 'the licence was refused' }
  return { reason, detail: `the licence reported "${evidence.status || 'an error'}"` }
}

const ELSEWHERE = 'Watch it in your own browser instead.'
export function drmNoticeText({ reason, detail }: DrmVerdict, host: string): string {
  const site = host.replace(/^www\./, '') || 'This site'
  if (reason === 'widevine-missing') {
    return `This page plays protected video, which needs Google’s Widevine module, and OmbrixDesk can’t use it right now (${detail}). ${ELSEWHERE}`
  }
  if (reason === 'vmp-refused') {
    return `${site} refused to play protected video here (${detail}). This build of OmbrixDesk doesn’t carry the production DRM signature (VMP) that ${site} checks for. ${ELSEWHERE}`
  }
  return `${site} wouldn’t give OmbrixDesk a licence to play this protected video (${detail}). ${ELSEWHERE}`
}
