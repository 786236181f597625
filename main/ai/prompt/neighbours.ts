// Services that a prompt draws on where this version has them. What is missing or fails leaves its block out.

type Load = () => Promise<unknown>
/** `findService(import.meta.glob(...), 'listMemories')`: that function, or null. */
export async function findService<Run>(files: Record<string, Load>, name: string): Promise<Run | null> {
  for (const load of Object.values(files)) {
    const found = ((await load()) as Record<string, unknown>)[name]
    if (typeof found === 'function') return found as Run
  }
  return null
}

export interface KnownMemory {
  kind: string
  text: string
  due: string
}
export interface CalendarBlock {
  title: string
  startMs: number
  taskId: string | null
}

export async function balancedMemories(limit: number): Promise<KnownMemory[]> {
  const list = await findService<(limit: number) => KnownMemory[]>(
    import.meta.glob('../../knowledge/memory/index.ts'),
    'listMemoriesBalanced',
  )
  return list?.(limit) ?? []
}
export async function upcomingBlocks(from: number, to: number): Promise<CalendarBlock[]> {
  const list = await findService<(from: number, to: number) => CalendarBlock[]>(
    import.meta.glob('../../calendar/{index,blocks}.ts'),
    'listBlocksInRange',
  )
  return list?.(from, to) ?? []
}
