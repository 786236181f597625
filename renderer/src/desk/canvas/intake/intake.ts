// What arrives on the desk by dropping, pasting or importing. The canvas hands its events and commands over to these functions.
import type { Spot } from '../../../../../shared/placement/types.ts'

/** Says what the drag would do here; a drag that the desk cannot take is left alone. */
export function handleCanvasDragOver(_event: DragEvent): void {}

export function handleCanvasDrop(_event: DragEvent): void {}

/** Pastes the system clipboard: at a point of the desk, else where there is room. */
export async function pasteOntoDesk(_at?: Spot): Promise<void> {}

/** Asks for one file and adds it as a widget. */
export async function importFileToDesk(): Promise<void> {}
