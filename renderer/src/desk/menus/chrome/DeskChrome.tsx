// The controls that float over the canvas: toolbar, pill, jump list, minimap. They cover it and let the pointer through beside them.

export const DeskChrome = () => null
