// Puts the stored theme and size on the page before anything is painted; a module would come a frame too late and flash
// white. Everything else about the appearance follows with the page's code, which begins after the first picture.
;(() => {
  const read = (key) => {
    try {
      return JSON.parse(localStorage.getItem(key))
    } catch {
      // Not readable: as if nothing were stored.
      return null
    }
  }
  const { classList, dataset, style } = document.documentElement
  const mode = read('zv.theme.mode') || 'auto'
  const named = ['atelier', 'futuristic', 'gemstone'].includes(mode)
  const fixed = ['light', 'dark', 'atelier', 'futuristic', 'gemstone'].includes(mode)
  const dark = fixed ? !['light', 'atelier'].includes(mode) : matchMedia('(prefers-color-scheme: dark)').matches
  classList.toggle('dark', dark)
  if (named) classList.add(mode)
  const zoom = read('zv.uiZoom')
  if (zoom >= 0.8 && zoom <= 2) style.setProperty('--zv-zoom', zoom)
  if (navigator.platform.startsWith('Mac')) dataset.platform = 'darwin'

  // A covered window paints nothing, and a computer that is busy may take long.
  const LONGEST_WAIT = 1000
  const painted = new Promise((done) => {
    if (document.hidden) return done()
    setTimeout(done, LONGEST_WAIT)
    requestAnimationFrame(() => {
      // The window's words and icons come next; asked for only then, their fonts would come a moment later.
      for (const font of ['13px Inter', '18px "Ombrix Icons"']) document.fonts.load(font).catch(() => {})
      // What a frame's own callbacks put off runs once that frame is on its way to the screen.
      setTimeout(done)
    })
  })
  // The first picture is what the document holds. A megabyte of code that ran before it would keep it waiting. The development
  // server's page begins by itself.
  globalThis.__ombrixCode = painted.then(() => {
    const code = document.querySelector('link[data-code]')
    return code && import(code.href)
  })
})()
