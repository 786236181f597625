// Says in one line who agreed to be recorded.
const listed = (names: readonly string[]): string =>
  names.length < 2 ? names.join('') : `${names.slice(0, -1).join(', ')} and ${names.at(-1)}`

/** `consent`: by speaker; whatever is neither "pending" nor "declined" is a yes. */
export function recordingConsentLine(
  isRecording: boolean,
  consent: ReadonlyMap<string, string>,
  nameOf: (speaker: string) => string,
): string {
  if (!isRecording) return 'Not recording'
  const namesWith = (state: string) => [...consent].filter(([, given]) => given === state).map(([speaker]) => nameOf(speaker))
  const pending = namesWith('pending')
  const declined = namesWith('declined')
  const all = consent.size
  if (!pending.length && !declined.length) return all === 1 ? 'Recording · only you' : `Recording · all ${all} consented`
  const parts = [`Recording · ${all - pending.length - declined.length} of ${all} consented`]
  const isOne = pending.length === 1 && pending[0] !== 'You'
  if (pending.length) parts.push(`${listed(pending)} ${isOne ? 'has' : 'have'} not responded`)
  if (declined.length) parts.push(`${listed(declined)} declined (not recorded)`)
  return parts.join(' — ')
}
