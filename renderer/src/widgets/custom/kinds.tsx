// Tools made from a sentence.
import { parseCustomWidgetContent } from '../../../../shared/customWidgets/content.ts'
import type { WidgetKindBody } from '../../lib/widgetBodies.ts'
import { GlyphContent } from '../../lib/widgetPreview/RestContent.tsx'
import { buildCustomWidgetMenu } from '../kit/menus.ts'
import { goBack, isInUse, openPane, run, saveToLibrary, startOver, toggle, useCustomWidgets } from './build.ts'

const CustomPreview: WidgetKindBody['preview'] = ({ widget }) => {
  const { code, icon } = parseCustomWidgetContent(widget.content)
  return <GlyphContent widget={widget} icon={icon} label={code ? widget.title || 'Work widget' : undefined} />
}

const menuRows: WidgetKindBody['menuRows'] = (widget) => {
  const { id } = widget
  const { code, net, acts, history } = parseCustomWidgetContent(widget.content)
  const showSource = useCustomWidgets.getState().panes[id] === 'source'
  return buildCustomWidgetMenu(
    { built: code !== '', net, acts, showSource, hasHistory: history.length > 0 },
    {
      describe: () => openPane(id, 'describe'),
      change: () => openPane(id, 'wizard'),
      toggleSource: () => openPane(id, 'source'),
      openMine: () => openPane(id, 'library'),
      toggleNet: () => run(id, () => toggle(widget, 'net')),
      toggleActs: () => run(id, () => toggle(widget, 'acts')),
      revert: () => run(id, () => goBack(widget)),
      save: () => run(id, () => saveToLibrary(widget)),
      startOver: () => run(id, () => startOver(widget)),
    },
  )
}

export const kinds: WidgetKindBody[] = [
  {
    kind: 'custom',
    load: () => import('./CustomWidget.tsx'),
    preview: CustomPreview,
    menuRows,
    hasOwnAi: true,
    loadsApart: true,
    keepMounted: ({ id }) => isInUse(id),
  },
]
