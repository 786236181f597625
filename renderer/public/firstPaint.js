// Puts the stored theme on the page before anything is painted; a module would come a frame too late and flash white.
// Everything else about the appearance follows with the page's first module.
;(() => {
  let mode = 'auto'
  try {
    mode = JSON.parse(localStorage.getItem('zv.theme.mode')) || mode
  } catch {
    // Nothing stored, or nothing readable: the system decides.
  }
  const { classList } = document.documentElement
  const named = ['atelier', 'futuristic', 'gemstone'].includes(mode)
  const fixed = ['light', 'dark', 'atelier', 'futuristic', 'gemstone'].includes(mode)
  const dark = fixed ? !['light', 'atelier'].includes(mode) : matchMedia('(prefers-color-scheme: dark)').matches
  classList.toggle('dark', dark)
  if (named) classList.add(mode)
})()
