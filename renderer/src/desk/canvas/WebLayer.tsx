// Where the live web pages of the desk stand, in the layer that pans and zooms, so that they move with their widgets. It has no
// height of its own: each page stands just above its widget, and below those that cover it.
export const WebLayer = () => <div data-web-layer style={{ position: 'absolute', inset: 0, pointerEvents: 'none' }} />
