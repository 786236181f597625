// Services that a prompt draws on. What fails leaves its block out.
export async function balancedMemories(limit: number) {
  const { listMemoriesBalanced } = await import('../../knowledge/memory/index.ts')
  return listMemoriesBalanced(limit)
}
export async function upcomingBlocks(from: number, to: number) {
  const { listBlocksInRange } = await import('../../calendar/blocks.ts')
  return listBlocksInRange(from, to)
}
