// How a shortcut looks, and which web addresses can be one.
import type { Tone } from '../../lib/kit/tones.ts'
import { documentLook } from '../cards/documentLook.ts'
import { findHomeSection } from './sections.ts'
import type { HomeShortcut } from './types.ts'

export function normalizeShortcutUrl(typed: string): string | null {
  const text = typed.trim()
  if (!text || /\s/.test(text)) return null
  const scheme = /^[a-z][a-z0-9+.-]*:\/\//i.test(text) ? '' : /^localhost(:\d+)?([/?#]|$)/i.test(text) ? 'http://' : 'https://'
  const url = URL.parse(scheme + text)
  if (!url || !/^https?:$/.test(url.protocol)) return null
  const { hostname } = url
  const isHost = hostname === 'localhost' || (hostname.includes('.') && !hostname.startsWith('.') && !hostname.endsWith('.'))
  return isHost ? url.href : null
}

export const siteLabel = (url: string): string => URL.parse(url)?.hostname.replace(/^www\./, '') || url

export interface ShortcutFace {
  label: string
  caption: string
  icon: string
  tone: Tone
  /** False when what it leads to is gone. */
  alive: boolean
}
export interface ShortcutLookup {
  node(id: string): { title: string; archived: boolean; parentTitle: string | null } | null
  document(id: string): { title: string; docType: string; archived: boolean } | null
  app(id: string): { title: string } | null
  /** undefined: not read yet. */
  widget(id: string): { title: string } | null | undefined
}

export function describeShortcut(shortcut: HomeShortcut, lookup: ShortcutLookup): ShortcutFace {
  const { kind, label } = shortcut
  switch (kind) {
    case 'url': {
      const site = siteLabel(shortcut.url)
      return { label: label || site, caption: !label || label === site ? 'Website' : site, icon: 'language', tone: 'indigo', alive: true }
    }
    case 'section': {
      const found = findHomeSection(shortcut.id)
      const name = found?.label ?? label ?? 'Missing section'
      return { label: name, caption: 'OmbrixDesk', icon: found?.icon ?? 'link', tone: found?.tint ?? 'stone', alive: !!found }
    }
    case 'desk': {
      const node = lookup.node(shortcut.nodeId)
      const caption = node?.parentTitle ? `Desk · ${node.parentTitle}` : 'Desk'
      return { label: node?.title || label || 'Missing desk', caption, icon: 'desk', tone: 'sky', alive: !!node && !node.archived }
    }
    case 'room': {
      const node = lookup.node(shortcut.roomId)
      const name = node?.title || label || 'Missing room'
      return { label: name, caption: 'Room', icon: 'meeting_room', tone: 'teal', alive: !!node && !node.archived }
    }
    case 'document': {
      const document = lookup.document(shortcut.documentId)
      const look = documentLook(document?.docType ?? 'doc')
      const caption = shortcut.detail ? `${look.label} · ${shortcut.detail}` : look.label
      const name = document?.title || label || 'Missing document'
      return { label: name, caption, icon: look.icon, tone: look.tone, alive: !!document && !document.archived }
    }
    case 'connected-app': {
      const app = lookup.app(shortcut.appId)
      return { label: app?.title || label || 'Missing app', caption: 'App', icon: 'apps', tone: 'violet', alive: !!app }
    }
    case 'action': {
      const isMeeting = shortcut.action === 'new-meeting'
      const name = label || (isMeeting ? 'New meeting' : 'Transcribe')
      return {
        label: name,
        caption: 'Action',
        icon: isMeeting ? 'ombrix:meet' : 'ombrix:mic',
        tone: isMeeting ? 'violet' : 'rose',
        alive: true,
      }
    }
    case 'person':
      return { label: label || shortcut.handle || 'Someone', caption: 'Message', icon: 'account_circle', tone: 'indigo', alive: true }
    case 'desk-widget': {
      const desk = lookup.node(shortcut.nodeId)
      const caption = desk?.title ? `On ${desk.title}` : 'Work widget'
      const widget = lookup.widget(shortcut.widgetId)
      const alive = !!desk && !desk.archived && widget !== null
      return { label: widget?.title || label || 'Work widget', caption, icon: 'dashboard_customize', tone: 'emerald', alive }
    }
  }
}
