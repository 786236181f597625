// Puts the widgets of the open desk in order. The desk's menu, its toolbar and the assistant call these.

/** One section for each kind of widget. */
export async function arrangeByType(_layout: 'stacks' | 'grid'): Promise<void> {}

export async function cleanUpDesk(_options: { mode: string } = { mode: 'flow' }): Promise<void> {}

/** Shows the desk's conversation as a widget. */
export async function openDeskChat(): Promise<void> {}
