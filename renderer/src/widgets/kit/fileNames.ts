// Names for files that come without one.
const EXTENSIONS: Readonly<Record<string, string>> = { 'image/jpeg': 'jpg', 'image/svg+xml': 'svg', 'text/plain': 'txt' }

export const extensionOf = (mimeType: string): string =>
  EXTENSIONS[mimeType] ?? (/^[a-z]+\/([a-z0-9]+)/i.exec(mimeType)?.[1]?.toLowerCase() || 'bin')
