// Makes sure of the stored theme and size, with which the page was sent, and begins the page's code after the first picture. Everything
// else about the appearance follows with that code.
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
  classList.remove('as-system')
  if (named) classList.add(mode)
  const zoom = read('zv.uiZoom')
  if (zoom >= 0.8 && zoom <= 2) style.setProperty('--zv-zoom', zoom)
  if (navigator.platform.startsWith('Mac')) dataset.platform = 'darwin'

  // A covered window paints nothing, and a computer that is busy may take long.
  const LONGEST_WAIT = 1000
  const within = (begin) =>
    new Promise((done) => {
      setTimeout(done, LONGEST_WAIT)
      begin(done)
    })
  const painted = within((done) => {
    if (document.hidden || performance.getEntriesByName('first-contentful-paint').length) return done()
    // What a frame's own callbacks put off runs once that frame is on its way to the screen.
    requestAnimationFrame(() => setTimeout(done))
  })
  /** Without its styles the page's code would measure what nobody will see. Until here they were for no medium, so that nothing waited. */
  const styled = () =>
    within((done) => {
      const styles = document.querySelector('link[rel=stylesheet]')
      if (!styles || styles.sheet) done()
      else styles.addEventListener('load', done)
      if (styles) styles.media = 'all'
    })

  // The first picture is what the document holds. A megabyte of code that ran before it would keep it waiting. The development
  // server's page begins by itself.
  globalThis.__ombrixCode = painted.then(async () => {
    const code = document.querySelector('link[data-code]')
    if (!code) return
    await styled()
    // The window's words and icons come next; asked for only then, their fonts would come a moment later.
    for (const font of ['13px Inter', '18px "Ombrix Icons"']) document.fonts.load(font).catch(() => {})
    const run = import(code.href)
    // A window that cannot show its first screen must show why.
    const uncover = () => document.getElementById('opening')?.remove()
    run.catch(uncover)
    setTimeout(uncover, 5000)
    return run
  })
})()
