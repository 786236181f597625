// Runs in a custom widget's frame before the generated code, and is the only thing there that speaks to the desk.
;(initialState, initialInputs) => {
  const copy = (value, otherwise) => {
    try {
      return JSON.parse(JSON.stringify(value)) ?? otherwise
    } catch {
      return otherwise
    }
  }
  const post = (type, payload) => {
    try {
      parent.postMessage({ __ombri: 1, type, payload }, '*')
    } catch {}
  }

  // Ways out of a frame that the policy does not close.
  for (const name of ['RTCPeerConnection', 'webkitRTCPeerConnection', 'RTCDataChannel', 'WebTransport']) {
    try {
      Object.defineProperty(window, name, { value: undefined, configurable: false, writable: false })
    } catch {}
  }
  const frames = 'iframe, frame, object, embed, fencedframe'
  new MutationObserver((changes) => {
    for (const { addedNodes } of changes)
      for (const node of addedNodes) {
        if (node.nodeType !== 1) continue
        for (const inner of node.querySelectorAll(frames)) inner.remove()
        if (node.matches(frames)) node.remove()
      }
  }).observe(document, { childList: true, subtree: true })

  // ── places on a map ──
  const EARTH_KM = 6371.0088
  const MOST_NORTH = 85.05112878
  const radians = (degrees) => (degrees * Math.PI) / 180
  const project = ({ lat, lon }, zoom) => {
    const n = 2 ** zoom
    const phi = radians(Math.min(MOST_NORTH, Math.max(-MOST_NORTH, lat)))
    const y = ((1 - Math.log(Math.tan(phi) + 1 / Math.cos(phi)) / Math.PI) / 2) * n
    return { x: ((lon + 180) / 360) * n, y: Math.min(n, Math.max(0, y)) }
  }
  const tileUrl = (x, y, z) => `https://tile.openstreetmap.org/${z}/${x}/${y}.png`
  const geo = {
    distance(a, b) {
      if (!a || !b) return Number.NaN
      const half = (from, to) => Math.sin(radians(to - from) / 2) ** 2
      const h = half(a.lat, b.lat) + Math.cos(radians(a.lat)) * Math.cos(radians(b.lat)) * half(a.lon, b.lon)
      return 2 * EARTH_KM * Math.asin(Math.min(1, Math.sqrt(h)))
    },
    project,
    unproject(x, y, zoom) {
      const n = 2 ** zoom
      return { lon: (x / n) * 360 - 180, lat: (Math.atan(Math.sinh(Math.PI * (1 - (2 * y) / n))) * 180) / Math.PI }
    },
    tileUrl,
    tilesFor(centre, zoom, width, height) {
      const n = 2 ** zoom
      const at = project(centre, zoom)
      const originX = at.x * 256 - width / 2
      const originY = at.y * 256 - height / 2
      const tiles = []
      for (let row = Math.floor(originY / 256); row * 256 < originY + height; row++) {
        if (row < 0 || row >= n) continue
        for (let column = Math.floor(originX / 256); column * 256 < originX + width; column++) {
          const x = ((column % n) + n) % n
          tiles.push({ x, y: row, z: zoom, left: column * 256 - originX, top: row * 256 - originY, url: tileUrl(x, row, zoom) })
        }
      }
      return tiles
    },
  }

  // ── rows as text ──
  function parse(text, delimiter = ',') {
    const source = String(text ?? '').replace(/\r\n?/g, '\n')
    const rows = []
    let row = []
    let field = ''
    let quoted = false
    for (let k = 0; k < source.length; k++) {
      const letter = source[k]
      if (quoted) {
        if (letter !== '"') field += letter
        else if (source[k + 1] === '"') field += source[k++]
        else quoted = false
      } else if (letter === '"' && !field) quoted = true
      else if (letter === delimiter || letter === '\n') {
        row.push(field)
        field = ''
        if (letter === '\n') {
          rows.push(row)
          row = []
        }
      } else field += letter
    }
    if (field || row.length) rows.push([...row, field])
    return rows
  }
  const csv = {
    parse,
    parseObjects(text, delimiter) {
      const [first = [], ...rows] = parse(text, delimiter)
      const keys = first.map((key) => key.trim())
      return rows
        .filter((row) => row.some((cell) => cell.trim()))
        .map((row) => Object.fromEntries(keys.map((key, column) => [key, row[column] ?? ''])))
    },
    format(rows, delimiter = ',') {
      const cell = (value) => {
        const text = String(value ?? '')
        return text.includes('"') || text.includes('\n') || text.includes(delimiter) ? `"${text.replaceAll('"', '""')}"` : text
      }
      return rows.map((row) => Array.from(row, cell).join(delimiter)).join('\n')
    },
  }

  // ── figures and dates in the user's own form ──
  const figure = (n, options) => {
    if (n === null || n === undefined || !Number.isFinite(Number(n))) return '—'
    try {
      return new Intl.NumberFormat(undefined, options).format(n)
    } catch {
      return String(n)
    }
  }
  const fmt = {
    number: figure,
    money: (n, currency = 'GBP') => figure(n, { style: 'currency', currency }),
    percent: (n, decimals = 1) => figure(n, { style: 'percent', maximumFractionDigits: decimals }),
    date(value, options = { dateStyle: 'medium' }) {
      const date = value instanceof Date ? value : new Date(value)
      if (Number.isNaN(date.getTime())) return '—'
      // The cells of a table name a day by its midnight in UTC, which in America still belongs to the day before. With an hour it is a moment.
      const hasHour = options?.timeStyle !== undefined || options?.hour !== undefined
      const isDay = !hasHour && (typeof value === 'number' ? value % 86_400_000 === 0 : /^\d{4}-\d\d-\d\d$/.test(value))
      try {
        return new Intl.DateTimeFormat(undefined, isDay ? { timeZone: 'UTC', ...options } : options).format(date)
      } catch {
        return date.toISOString().slice(0, 10)
      }
    },
    duration(minutes) {
      if (minutes === null || minutes === undefined || !Number.isFinite(Number(minutes))) return '—'
      const whole = Math.max(0, Math.round(minutes))
      return whole >= 60 ? `${Math.floor(whole / 60)} h ${whole % 60} min` : `${whole} min`
    },
  }

  // ── the widget's way to its desk ──
  let state = initialState
  let inputs = initialInputs
  let saving = 0
  let asked = 0
  const waiting = new Map()
  const listeners = new Set()
  let line
  /** The field that was last typed in, until the widget keeps something. */
  let typed = null
  const holdsWords = () => (typed?.isConnected && (typed.value ?? typed.textContent) ? 1 : 0)
  addEventListener(
    'input',
    ({ target, inputType }) => {
      // What is searched for is not to be kept.
      if (!inputType || target.type === 'search') return
      typed = target
      line?.postMessage(holdsWords())
    },
    true,
  )

  const keep = () => {
    clearTimeout(saving)
    saving = 0
    post('state', copy(state, {}))
  }

  const ombri = {
    getState: () => copy(state, {}),
    setState(next) {
      if (typeof next !== 'object' || next === null || Array.isArray(next)) return false
      state = next
      typed = null
      clearTimeout(saving)
      saving = setTimeout(keep, 250)
      return true
    },
    setTitle(text) {
      if (typeof text === 'string' && text.trim()) post('title', text.trim().slice(0, 120))
    },
    requestHeight(px) {
      const height = Number(px)
      if (Number.isFinite(height) && height > 0) post('height', Math.min(4000, Math.round(height)))
    },
    reportError: (message) => post('error', String(message ?? 'Unknown error').slice(0, 500)),
    getInputs: () => copy(inputs, []),
    onInput(listener) {
      if (typeof listener !== 'function') return () => {}
      const entry = (given) => listener(given)
      listeners.add(entry)
      return () => listeners.delete(entry)
    },
    geo,
    csv,
    fmt,
    act(action) {
      const id = `a${++asked}`
      return new Promise((done) => {
        const late = setTimeout(() => answer({ ok: false, reason: 'The desk did not answer.' }), 30_000)
        const answer = (result) => {
          clearTimeout(late)
          waiting.delete(id)
          done(result)
        }
        waiting.set(id, answer)
        post('act', { id, action })
      })
    },
  }
  Object.defineProperty(window, 'ombri', { value: Object.freeze(ombri) })

  addEventListener('message', ({ data, source, ports }) => {
    if (source !== parent || data?.__ombriHost !== 1) return
    // Whoever asks there learns whether this page still works, and whether it would lose words if it began anew.
    for (const port of ports) {
      line = port
      port.onmessage = () => port.postMessage(holdsWords())
    }
    // The application ends or the desk is left: nothing can wait any more.
    if (data.type === 'save') {
      if (saving) keep()
      post('saved', 1)
    }
    if (data.type === 'act-result') waiting.get(data.id)?.(data.payload)
    if (data.type !== 'inputs') return
    inputs = data.payload ?? []
    for (const listener of [...listeners]) {
      try {
        listener(copy(inputs, []))
      } catch {}
    }
  })
  addEventListener('error', ({ message, lineno }) => ombri.reportError((message || 'Script error') + (lineno ? ` (line ${lineno})` : '')))
  addEventListener('unhandledrejection', ({ reason }) => ombri.reportError(`Unhandled promise rejection: ${reason?.message ?? reason}`))

  const measure = () => {
    const height = Math.max(document.body?.scrollHeight ?? 0, document.documentElement.scrollHeight)
    if (height > 0) post('natural-height', height)
  }
  addEventListener('load', () => {
    measure()
    post('ready', 1)
    let planned = false
    new ResizeObserver(() => {
      if (planned) return
      planned = true
      setTimeout(() => {
        planned = false
        measure()
      }, 200)
    }).observe(document.documentElement)
  })
}
