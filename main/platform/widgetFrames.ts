// Frames that run code somebody generated. Their own policy cannot keep data in: such a frame could still carry it out by
// sending itself elsewhere or by a peer connection, so the layer holds the frame from outside.
import { frameDomain } from '../../bridge/pageAddress.ts'
import { EMPTY_PAGE_HOST } from '../../shared/customWidgets/pageHost.ts'
import type { AddressBook } from './addresses.ts'
import type { Channel, Pipe } from './pipe.ts'

/** The page of a widget, up to the widget's id. */
const widgetPage = new RegExp(`^https://[^/]+\\.${frameDomain.replace('.', '\\.')}/~[^/?#]*`)
const withoutPeers = `for (const name of ['RTCPeerConnection', 'webkitRTCPeerConnection', 'RTCDataChannel', 'WebTransport']) delete globalThis[name]`

const patience = 5000
const mostMemory = 512 * 2 ** 20

/** A loop without end would hold a processor for good: it goes on even after its frame has been removed. */
function watch(frame: Channel): void {
  let timer = setTimeout(look, patience)
  frame.onGone(() => clearTimeout(timer))
  async function look() {
    const late = setTimeout(() => frame.send('Runtime.terminateExecution').catch(() => {}), patience)
    try {
      await frame.send('Runtime.evaluate', { expression: '0' })
      const { usedSize, backingStorageSize } = await frame.send('Runtime.getHeapUsage')
      if (usedSize + backingStorageSize > mostMemory) await frame.send('Page.crash')
      timer = setTimeout(look, patience)
    } catch {
      // The frame is gone.
    }
    clearTimeout(late)
  }
}

/** Frames wait for the core before they run, whatever they show. `widgets` are those that were given a document of ours, with its address. */
export async function holdWidgetFrames(
  pipe: Pipe,
  page: Channel,
  addresses: AddressBook,
  widgets: ReadonlyMap<string, string>,
): Promise<void> {
  const attach = { autoAttach: true, waitForDebuggerOnStart: true, flatten: true, filter: [{ type: 'iframe' }] }

  function hold(frame: Channel, address: string | undefined) {
    const steps: Promise<unknown>[] = []
    if (address) {
      const own = widgetPage.exec(address)?.[0]
      if (own?.endsWith(`/~${EMPTY_PAGE_HOST}`)) {
        // Nothing can hang in it until it has been given a widget's page.
        const stop = frame.on('Page.documentOpened', () => {
          stop()
          watch(frame)
        })
      } else watch(frame)
      // Another widget's page or a stored file would be shown in its place, and speak for it.
      frame.on('Fetch.requestPaused', ({ requestId, request }) => {
        const wanted = widgetPage.exec(request.url)?.[0]
        const step =
          wanted && wanted === own
            ? addresses.fulfil(frame, null, requestId, request.url, request.headers)
            : frame.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
        step.catch(() => {})
      })
      steps.push(
        frame.send('Page.enable'),
        frame.send('Page.addScriptToEvaluateOnNewDocument', { source: withoutPeers, runImmediately: true }),
        frame.send('Fetch.enable', {
          patterns: [{ urlPattern: '*', resourceType: 'Document' }, { urlPattern: `https://*.${frameDomain}/*` }],
        }),
      )
    }
    frame.on('Target.attachedToTarget', ({ sessionId }) => hold(pipe.channel(sessionId), address))
    steps.push(frame.send('Target.setAutoAttach', attach), frame.send('Runtime.runIfWaitingForDebugger'))
    for (const step of steps) step.catch(() => {})
  }

  page.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => hold(pipe.channel(sessionId), widgets.get(targetInfo.targetId)))
  await page.send('Target.setAutoAttach', attach)
}
