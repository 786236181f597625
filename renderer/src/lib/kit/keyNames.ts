/** "Ctrl+Shift+Z" as it is shown: "Ctrl Shift Z". Other text stays as it is. */
export const spacedKeys = <T>(keys: T): T | string =>
  typeof keys === 'string' && /^(Ctrl|Alt|Shift)\+/.test(keys) ? keys.replace(/(?<=\w)\+(?=.)/g, ' ') : keys
