import { runTitleBackfill } from './titles.ts'

export async function nameUntitled(): Promise<void> {
  const { found, derived, byModel, skipped } = await runTitleBackfill({ nameTexts: null })
  if (found) console.info(`[titles] ${found} untitled — ${derived} from content, ${byModel} by model, ${skipped} left`)
}
