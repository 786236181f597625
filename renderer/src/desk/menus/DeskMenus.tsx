// Draws the menu of the desk that is open, and the dialogs that its rows lead to. Mounted once beside the canvas.

export const DeskMenus = () => null
