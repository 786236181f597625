import { followTables } from '../db/tableFiles.ts'
import { runWidgetFileBackfill } from '../db/widgetFiles.ts'

/** Files the desk widgets that older releases left unfiled, and from then on keeps files of tables up to date with them. */
export async function fileWidgets(): Promise<void> {
  followTables()
  const { widgets, files } = await runWidgetFileBackfill()
  if (widgets) console.info(`[widget-files] ${widgets} desk work widgets filed as ${files} new files`)
}
