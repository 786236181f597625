import { useSaveTemplateStore } from '../lib/deskTemplates/saveTemplate.ts'
import { useAddDocumentStore } from '../lib/services/addDocument.ts'
import { useFocusSessionStore } from '../lib/stores/focusSession.ts'
import type { Overlay } from '../lib/view/overlay.ts'
import { useReminderStore } from './reminding/reminders.ts'
import { useDriftStore, useStreakStore } from './returning/attention.ts'

/** A session tells by itself how long it runs and that the user was away. */
function useReminder(): boolean {
  const isBusy = useFocusSessionStore(({ active }) => active !== null)
  const isBack = useDriftStore(({ driftedForMs }) => driftedForMs !== null)
  const { bannerVisible, stretchEndsAt } = useStreakStore()
  return stretchEndsAt !== null || (!isBusy && (isBack || bannerVisible))
}

export const overlays: Overlay[] = [
  {
    name: 'focus-session',
    layer: 'floating-card',
    load: () => import('./session/FocusSessionOverlay.tsx'),
    useOpen: () => useFocusSessionStore(({ active }) => active !== null),
  },
  { name: 'reminders', layer: 'floating-card', load: () => import('./returning/Reminders.tsx'), useOpen: useReminder },
  {
    name: 'add-document',
    layer: 'dialog',
    load: () => import('./adding/AddDocumentDialog.tsx'),
    useOpen: () => useAddDocumentStore(({ request }) => request !== null),
  },
  {
    name: 'save-as-template',
    layer: 'dialog',
    load: () => import('./templates/SaveAsTemplateDialog.tsx'),
    useOpen: () => useSaveTemplateStore(({ request }) => request !== null),
  },
  {
    name: 'times-up',
    layer: 'floating-card',
    load: () => import('./timesUp/TimesUpDialog.tsx'),
    useOpen: () => useFocusSessionStore(({ active }) => active !== null),
  },
  {
    name: 'reminder-cards',
    layer: 'floating-card',
    load: () => import('./reminding/ReminderCards.tsx'),
    useOpen: () => useReminderStore(({ waiting }) => waiting.length > 0),
  },
  // Both look by themselves whether there is something to say.
  { name: 'missed-items', layer: 'floating-card', load: () => import('./missed/MissedItemsTriage.tsx') },
  { name: 'pre-task-bridge', layer: 'floating-card', load: () => import('./starting/PreTaskBridge.tsx') },
]
