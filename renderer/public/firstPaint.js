// Puts the stored theme and size on the page before anything is painted; a module would come a frame too late and flash
// white. Everything else about the appearance follows with the page's first module.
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
})()
