// Hears what the core tells about AI.
import { api } from '../lib/api/index.ts'
import { openSettings } from '../lib/catalogue/settingsSections.ts'
import { showNotice } from '../lib/notice/notices.ts'
import { useAnswerStore } from './answers.ts'
import { useConsentStore } from './consent.ts'
import { useModelChoice } from './modelChoice.ts'
import { useAiStatusStore, useLocalAiStatusStore, useLocalEngineStore } from './status.ts'

export function receiveAiNews() {
  const { localAi } = api
  localAi.onConsentRequest((question) => useConsentStore.getState().ask(question))
  localAi.onAnswered((answer) => useAnswerStore.getState().answered(answer))
  localAi.onGrounding((grounding) => useAnswerStore.getState().reviewed(grounding))
  localAi.onEngine((engine) => useLocalEngineStore.setState({ engine }))
  localAi.onNotice(({ message, action }) =>
    showNotice(
      {
        text: message,
        icon: action === 'keys' ? 'warning' : 'info',
        ...(action === 'keys' ? { action: { label: 'Open AI settings', run: () => openSettings('ai') } } : {}),
      },
      action === 'keys' ? undefined : 8000,
    ),
  )
  localAi.onChanged(() => {
    void useAiStatusStore.getState().sync()
    // The whole picture costs more: only where somebody has looked at it.
    if (useLocalAiStatusStore.getState().status) void useLocalAiStatusStore.getState().sync()
  })
  return Promise.all([useAiStatusStore.getState().refresh().then(introduceLocalAi), useModelChoice.getState().load()])
}

/** Once: AI now runs on this computer. */
async function introduceLocalAi() {
  if (useAiStatusStore.getState().status?.mode !== 'local') return
  const { pending, contentKey } = await api.localAi.getIntro()
  if (!pending) return
  const key = contentKey === 'openai' ? 'OpenAI' : 'Anthropic'
  showNotice({
    text: contentKey
      ? `AI now runs on this computer. Answers and writing still go to ${key} with your key; the settings can change that.`
      : 'AI now runs on this computer. Nothing you ask it leaves the device.',
    icon: 'computer',
    action: { label: 'Open settings', run: () => openSettings('ai') },
  })
  await api.localAi.dismissIntro()
}
