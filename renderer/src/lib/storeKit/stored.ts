// Small things the window remembers in local storage. A refused or damaged storage only costs the memory.
export function readStored(key: string): unknown {
  try {
    return JSON.parse(localStorage.getItem(key) ?? 'null')
  } catch {
    return null
  }
}

export function writeStored(key: string, value: unknown) {
  try {
    localStorage.setItem(key, JSON.stringify(value))
  } catch {
    // The window goes on; only the next start forgets it.
  }
}

export function forgetStored(key: string) {
  try {
    localStorage.removeItem(key)
  } catch {
    // As above.
  }
}

/** Whether anything at all stands there, readable or not. */
export function isStored(key: string): boolean {
  try {
    return localStorage.getItem(key) !== null
  } catch {
    return false
  }
}
