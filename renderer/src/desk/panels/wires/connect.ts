// Drawing a new wire: it starts at a widget and follows the pointer until another widget is pressed.

export function startConnecting(_widgetId: string): void {}

export const isConnecting = (): boolean => false

/** True when there was one to leave. */
export function stopConnecting(): boolean {
  return false
}
