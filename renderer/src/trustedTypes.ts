// The page's one policy for markup and script addresses that libraries hand over as text. It must exist before any of them runs.
// Inline handlers, foreign scripts and eval are refused by the browser already; this is the second wall.
import DOMPurify from 'dompurify'

interface Policy {
  createHTML(text: string, kind: string, sink: string): unknown
  createScriptURL(text: string): string | null
}
const factory = (globalThis as { trustedTypes?: { createPolicy(name: string, policy: Policy): unknown } }).trustedTypes

// A form in foreign markup would reload the application on submit; without the schemes, stored pictures lose their address.
const clean = {
  FORBID_TAGS: ['style', 'form'],
  ADD_ATTR: ['target', 'colwidth'],
  ALLOWED_URI_REGEXP: /^(?:(?:https?|mailto|tel|blob|ombrix|zv-file|zv-widget):|[^a-z]|[a-z+.-]+(?:[^a-z+.\-:]|$))/i,
}

factory?.createPolicy('default', {
  // Parsed documents are inert, and cleaning them would destroy XML.
  createHTML: (text, _kind, sink) => (sink === 'DOMParser parseFromString' ? text : DOMPurify.sanitize(text, clean)),
  createScriptURL(text) {
    const address = new URL(text, location.href)
    // Compared by host: a blob address has the page's own origin.
    const own = address.protocol === location.protocol && address.host === location.host
    return own && (address.pathname.startsWith('/assets/') || import.meta.env.DEV) ? text : null
  },
})
