// Whoever keeps what it knows of stored files hears here when the user gives one another name.
type Listener = (id: string, name: string) => void
const listeners = new Set<Listener>()

export function onFileNamed(run: Listener): () => void {
  listeners.add(run)
  return () => void listeners.delete(run)
}

export function tellFileNamed(id: string, name: string): void {
  for (const run of listeners) run(id, name)
}
