// The steps of a browsing run in a few words each.
import type { BrowserAgentEvent } from '../../../../shared/browserAgent/events.ts'

export type ActedEvent = BrowserAgentEvent & { kind: 'acted' }

const REFUSED: Readonly<Record<string, string>> = {
  element_gone: 'That part of the page has gone',
  bad_input: 'That did not work here',
  browser_gone: 'The page has gone',
  captcha: 'A check for people: that part is yours',
  credential_field: 'A password: that part is yours',
  credential_submit: 'A sign-in: that part is yours',
  payment_field: 'Payment details: that part is yours',
  payment_submit: 'A payment: that part is yours',
  file_transfer: 'A choice of files: that part is yours',
  step_ceiling: 'Too many steps',
}

export function describeRefusal({ refused, detail }: Pick<ActedEvent, 'refused' | 'detail'>): string {
  const code = refused ?? ''
  const said = Object.hasOwn(REFUSED, code) ? REFUSED[code] : `Refused (${code})`
  return detail ? `${said} (“${detail}”)` : String(said)
}

export function describeAgentStep({ action, detail }: Pick<ActedEvent, 'action' | 'detail'>): string {
  const on = (verb: string, otherwise: string) => (detail ? `${verb} “${detail}”` : otherwise)
  switch (action.kind) {
    case 'click':
    case 'click_at':
      return on('Clicked', 'Clicked')
    case 'type':
    case 'type_text':
      return on('Typed into', 'Typed')
    case 'select':
      return on('Chose in', 'Chose an option')
    case 'open_url': {
      const host = URL.parse(action.url)?.host.replace(/^www\./, '')
      return host ? `Opened ${host}` : 'Opened a page'
    }
    case 'scroll':
      return 'Scrolled'
    case 'wait':
      return 'Waited for the page'
    case 'press_key':
      return 'Pressed a key'
    default:
      return 'Acted'
  }
}
