// The window's words and icons are about to be drawn; asked for only then, their fonts would come a moment later.
for (const font of ['13px Inter', '18px "Ombrix Icons"']) document.fonts.load(font).catch(() => {})
