// The wires between widgets. It lies below the widgets in the layer that pans and zooms, so it draws in units of the desk.

export const WireLayer = () => null
