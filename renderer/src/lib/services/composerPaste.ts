// Paste handling of a field for prompts. Every paste stays in the field as it is, so the text means itself.
import type { ClipboardEvent } from 'react'

const handling = { onPaste: (_event: ClipboardEvent) => {}, restore: (text: string) => text, reset: () => {} }

export const useComposerPaste = () => handling
