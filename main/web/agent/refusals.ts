// What a browsing run never does, and what it does only when its user agrees to that very step.
import type { PageElement } from './page.ts'

export type RefusalCode =
  | 'run_unknown'
  | 'run_stopped'
  | 'step_ceiling'
  | 'browser_gone'
  | 'element_gone'
  | 'bad_input'
  | 'captcha'
  | 'credential_field'
  | 'payment_field'
  | 'file_transfer'
  | 'credential_submit'
  | 'payment_submit'

export function refusalFor(kind: 'click' | 'type' | 'select' | 'enter', element: PageElement): RefusalCode | null {
  if (element.inCaptcha) return 'captcha'
  if (kind === 'type') {
    if (element.isPassword) return 'credential_field'
    return element.isPayment ? 'payment_field' : null
  }
  if (kind === 'click' && element.isFileInput) return 'file_transfer'
  if ((kind === 'click' && element.isSubmit) || kind === 'enter') {
    if (element.formHasPassword) return 'credential_submit'
    if (element.formHasPayment) return 'payment_submit'
  }
  return null
}

/** Words on what buys, sends, deletes or signs, in the languages of the sites that people use here. */
const WEIGHTY = new RegExp(
  [
    'buy|purchase|order|pay|check ?out|subscribe|book|reserve|donate|transfer|withdraw|bid|basket|cart',
    'send|submit|post|publish|share|reply|invite|apply|upload',
    'delete|remove|erase|discard|cancel|unsubscribe|deactivate|close account|empty',
    'sign|log ?in|log ?out|agree|accept|authori[sz]e|approve|confirm|allow|grant',
    'kaufen|bestell\\p{L}*|bezahl\\p{L}*|warenkorb|buchen|senden|absenden|abschicken|löschen|entfernen|kündigen|unterschreiben|anmelden|zustimmen|bestätigen',
    'acheter|commander|payer|panier|réserver|envoyer|publier|supprimer|signer|accepter|confirmer|connexion',
    'comprar|pagar|carrito|reservar|enviar|publicar|eliminar|borrar|firmar|aceptar|confirmar',
    'acquista|ordina|paga|carrello|prenota|invia|pubblica|elimina|firma|accetta|conferma',
    'kopen|betalen|winkelwagen|boeken|versturen|verzenden|verwijderen|ondertekenen|akkoord|bevestigen',
  ]
    .map((words) => `(?:${words})`)
    .join('|')
    .replace(/^/, '(?<!\\p{L})(?:')
    .replace(/$/, ')(?!\\p{L})'),
  'iu',
)

/** Whether the step may buy, send, delete or sign: asked about each time, also on sites that are always allowed. */
export function isWeighty(kind: 'click' | 'enter', element: PageElement): boolean {
  // Enter in a field with words of one's own begins a new line, or sends them.
  if (kind === 'enter') return [element.submitLabel, element.label, element.names].some((name) => WEIGHTY.test(name)) || element.sendsWords
  const name = `${element.label} ${element.names}`
  // A button that does not say what it does may do anything.
  const isSilent = !name.trim() && (/^(button|input)$/.test(element.tag) || element.role === 'button')
  return isSilent || WEIGHTY.test(name) || (element.isSubmit && element.sendsWords)
}

/** Addresses that do something as soon as they are opened. */
const DEED =
  /[/=](?:buy(?:[-_]?now)?|purchase|pay|check[-_]?out|place[-_]?order|(?:un)?subscribe|donate|transfer|withdraw|delete|remove|cancel|deactivate|confirm|approve|authori[sz]e|grant|log[-_]?out|sign[-_]?out)(?=$|[/?&.;])/i
export const isDeed = ({ pathname, search }: URL): boolean => DEED.test(pathname + search)
