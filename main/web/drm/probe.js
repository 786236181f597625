// Watches how a page asks for protected video. It stands between the page and the browser, so whatever goes wrong here must change
// nothing there. `tell` and `config` are given.
const { widevine, codes, families, licenceWaitMs } = config
const isWidevine = (name) => name === widevine || String(name).startsWith(`${widevine}.`)
const later = setTimeout
const forget = clearTimeout
let left = 12
const report = (evidence) => {
  if (left-- > 0) tell({ report: evidence }).catch(() => {})
}
let status = null
let asked = null
/** The module may still be on its way, and a page that is refused now does not ask again. */
const moduleSettled = () => {
  if (status && status.state !== 'installing') return Promise.resolve()
  asked ??= tell({ wait: true }).then(
    (answer) => {
      status = answer
      asked = null
    },
    () => {},
  )
  return asked
}

function wrap(owner, name, make) {
  try {
    const own = Object.getOwnPropertyDescriptor(owner, name)
    if (typeof own?.value !== 'function') return
    Object.defineProperty(owner, name, { ...own, value: make(own.value) })
  } catch {
    // The page keeps its own.
  }
}
const wrapOnto = (owner, name, make) => globalThis[owner] && wrap(globalThis[owner].prototype, name, make)

wrapOnto('Navigator', 'requestMediaKeySystemAccess', (own) => {
  return function requestMediaKeySystemAccess(keySystem, ...rest) {
    if (!isWidevine(keySystem)) return own.call(this, keySystem, ...rest)
    return moduleSettled()
      .then(() => own.call(this, keySystem, ...rest))
      .catch((error) => {
        report({ kind: 'mksa-rejected', keySystem, name: error?.name, message: String(error?.message ?? '').slice(0, 200) })
        throw error
      })
  }
})
const watched = new WeakSet()
wrapOnto('MediaKeySystemAccess', 'createMediaKeys', (own) => {
  return function createMediaKeys() {
    const made = own.call(this)
    if (isWidevine(this.keySystem)) made.then((keys) => watched.add(keys)).catch(() => {})
    return made
  }
})
wrapOnto('MediaKeys', 'createSession', (own) => {
  return function createSession(...given) {
    const session = own.apply(this, given)
    if (watched.has(this)) watch(session)
    return session
  }
})

function watch(session) {
  let timer
  let isTold = false
  const fail = (evidence) => {
    forget(timer)
    if (!isTold) report({ kind: 'licence-failed', ...evidence })
    isTold = true
  }
  session.addEventListener('message', ({ messageType }) => {
    if (!/^license-re(quest|newal)$/.test(messageType)) return
    forget(timer)
    timer = later(() => fail({ how: 'no-licence' }), licenceWaitMs)
  })
  session.addEventListener('keystatuseschange', () => {
    const all = [...session.keyStatuses.values()]
    if (!all.length || all.some((one) => /^(usable|status-pending|output-downscaled|usable-in-future)$/.test(one))) return
    const bad = all.find((one) => /^(internal-error|output-restricted)$/.test(one))
    if (bad) fail({ how: 'key-status', status: bad })
  })
  session.closed?.then(() => forget(timer)).catch(() => {})
  const own = session.update
  session.update = function update(...given) {
    forget(timer)
    const done = own.apply(session, given)
    done.catch((error) => fail({ how: 'update-rejected', message: String(error?.message ?? '').slice(0, 200) }))
    return done
  }
}

const host = location.hostname.toLowerCase().replace(/\.$/, '')
if (/(^|\.)netflix\.(com|[a-z]{2}|com?\.[a-z]{2})$/.test(host)) {
  const told = new Set()
  let isDue = false
  const scan = () => {
    isDue = false
    // biome-ignore lint/performance/useDomNodeTextContent: only what is shown counts
    for (const [code, family] of (document.body?.innerText ?? '').matchAll(new RegExp(codes, 'g'))) {
      if (told.has(code) || !families.includes(family)) continue
      told.add(code)
      report({ kind: 'site-error', site: 'netflix', code })
    }
  }
  const soon = () => {
    if (isDue) return
    isDue = true
    later(scan, 800)
  }
  new MutationObserver(soon).observe(document, { childList: true, subtree: true, characterData: true })
  soon()
}
