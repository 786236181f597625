// Tells the user why protected video does not play, once a reason and address in each page. The module that it needs can't be had with
// this browser, so nobody waits for it.
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { webview } from '../../../bridge/families/webview.ts'
import { tellWindow } from '../../calls/events.ts'
import { type Guest, platform, type Session } from '../../platform/contract.ts'
import { onNewGuest } from '../../window/guests.ts'
import {
  classifyDrm,
  drmNoticeText,
  type ModuleStatus,
  NETFLIX_CODE_SOURCE,
  NETFLIX_DRM_FAMILIES,
  parseVmpMarker,
  readEvidence,
  type VmpState,
  WIDEVINE_KEY_SYSTEM,
} from './classify.ts'
import probe from './probe.js?raw'

const PROBE_ID = 'ombrix-drm-probe'
const LICENCE_WAIT_MS = 15_000

const status: ModuleStatus = { state: 'unsupported', version: null, error: null }
const probed = new WeakSet<Session>()
const shown = new WeakMap<Guest, Set<string>>()

let vmp: VmpState | null = null
function vmpState(): VmpState {
  const { packaged, resourcesFolder } = platform().host
  if (!packaged) return 'development'
  if (!vmp) {
    try {
      vmp = parseVmpMarker(readFileSync(join(resourcesFolder, 'vmp.json'), 'utf8'))
    } catch {
      vmp = 'unknown'
    }
  }
  return vmp
}

function judge(guest: Guest, raw: unknown): void {
  const evidence = readEvidence(raw)
  const url = guest.address()
  if (!evidence || !/^https?:/i.test(url)) return
  const host = URL.parse(url)?.hostname ?? ''
  const verdict = classifyDrm(evidence, { cdm: status, vmp: vmpState() })
  const code = evidence.kind === 'site-error' ? ` ${evidence.code}` : ''
  console.log(
    `[drm] ${host || 'page'} ${evidence.kind}${code} → ${verdict?.reason ?? 'no notice'} (cdm ${status.state}, vmp ${vmpState()})`,
  )
  if (!verdict) return
  const told = shown.get(guest) ?? new Set()
  shown.set(guest, told)
  const key = `${verdict.reason}|${url}`
  if (told.has(key)) return
  told.add(key)
  tellWindow(guest.window, webview.onDrmNotice, { webContentsId: guest.id, ...verdict, url, text: drmNoticeText(verdict, host) })
}

export function startPlaybackProbe(): void {
  const config = {
    widevine: WIDEVINE_KEY_SYSTEM,
    codes: NETFLIX_CODE_SOURCE,
    families: NETFLIX_DRM_FAMILIES,
    licenceWaitMs: LICENCE_WAIT_MS,
  }
  onNewGuest(({ session }) => {
    if (probed.has(session)) return
    probed.add(session)
    session.addPageScript(PROBE_ID, `const config = ${JSON.stringify(config)}\n${probe}`)
    session.onPageScript((guest, value, reply) => {
      const { wait, report } = (value ?? {}) as { wait?: unknown; report?: unknown }
      if (wait === true) reply(status)
      else if (report) {
        reply(null)
        judge(guest, report)
      }
    })
  })
}
