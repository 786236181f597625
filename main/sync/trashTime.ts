// When received deletions went to the trash.

let lastTrashTime = 0
/** What was deleted together is restored together, by one time: deletions that arrive within a minute share theirs. */
export function trashTime(): number {
  const now = Date.now()
  if (Math.abs(now - lastTrashTime) > 60_000) lastTrashTime = now
  return lastTrashTime
}
