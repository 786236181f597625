// A look at a foreign site as a stranger sees it: signed out, muted, granting and downloading nothing.
import type { Answer, Remove, SiteReply, VisitPage } from './contract.ts'
import type { Channel, Pipe } from './pipe.ts'
import { makeRenderPage } from './renderPage.ts'

interface VisitOptions {
  /** Empty: the browser's own. */
  userAgent: string
  frameReferrer?: string
}

export async function makeVisit(pipe: Pipe, main: Channel, browserContextId: string, options: VisitOptions): Promise<VisitPage> {
  const replies = new Set<(reply: SiteReply) => void>()
  const lines = new Set<(text: string) => void>()
  const add = <T>(set: Set<T>, run: T): Remove => {
    set.add(run)
    return () => set.delete(run)
  }
  const { frameTree } = await main.send('Page.getFrameTree')
  // Sites take the word for a browser without a window as a robot's.
  const userAgent = options.userAgent || (await pipe.send('Browser.getVersion')).userAgent.replace('Headless', '')
  const mainFrame = frameTree.frame.id
  let child: Channel | null = null

  const tell = (frameId: string | undefined, address: string, status: number, headers: Record<string, string>) => {
    const many = Object.fromEntries(Object.entries(headers).map(([name, value]) => [name.toLowerCase(), value.split('\n')]))
    for (const run of [...replies]) run({ frame: frameId === mainFrame ? 'main' : 'child', address, status, headers: many })
  }

  /** Frames of other sites are targets of their own and are watched like the page. */
  async function watch(channel: Channel) {
    channel.on('Network.requestWillBeSent', ({ type, frameId, redirectResponse }) => {
      if (type === 'Document' && redirectResponse) tell(frameId, redirectResponse.url, redirectResponse.status, redirectResponse.headers)
    })
    channel.on('Network.responseReceived', ({ type, frameId, response }) => {
      if (type === 'Document') tell(frameId, response.url, response.status, response.headers)
    })
    const say = (text: string) => {
      for (const run of [...lines]) run(text)
    }
    channel.on('Log.entryAdded', ({ entry }) => say(entry.text))
    channel.on('Runtime.consoleAPICalled', ({ args }) => say(args.map((arg) => String(arg.value ?? arg.description ?? '')).join(' ')))
    channel.on('Fetch.requestPaused', ({ requestId, request, frameId }) => {
      const allowed = /^(https?|data|about|blob):/i.test(request.url)
      const headers = Object.entries(request.headers).filter(([name]) => name.toLowerCase() !== 'referer')
      if (options.frameReferrer && frameId !== mainFrame) headers.push(['Referer', options.frameReferrer])
      const step = allowed
        ? channel.send('Fetch.continueRequest', { requestId, headers: headers.map(([name, value]) => ({ name, value })) })
        : channel.send('Fetch.failRequest', { requestId, errorReason: 'BlockedByClient' })
      step.catch(() => {})
    })
    channel.on('Page.javascriptDialogOpening', () => void channel.send('Page.handleJavaScriptDialog', { accept: false }).catch(() => {}))
    channel.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
      const frame = pipe.channel(sessionId)
      if (targetInfo.type === 'iframe') child ??= frame
      watch(frame)
        .then(() => frame.send('Runtime.runIfWaitingForDebugger'))
        .catch(() => {})
    })
    await Promise.all([
      channel.send('Network.enable'),
      channel.send('Runtime.enable'),
      channel.send('Log.enable').catch(() => {}),
      channel.send('Network.setUserAgentOverride', { userAgent }),
      channel.send('Fetch.enable', { patterns: [{ urlPattern: '*', resourceType: 'Document' }] }),
      channel.send('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: true, flatten: true }),
    ])
  }

  await Promise.all([
    watch(main),
    pipe.send('Browser.setDownloadBehavior', { behavior: 'deny', browserContextId }),
    // Granting an empty list refuses all the rest.
    pipe.send('Browser.grantPermissions', { permissions: [], browserContextId }),
  ])

  async function load(address: string, stop?: AbortSignal): Promise<Answer> {
    if (!/^(https?|data):/i.test(address)) return { ok: false, error: 'ERR_DISALLOWED_URL_SCHEME' }
    const stopped = new Promise<void>((done) => {
      const remove = main.on('Page.frameStoppedLoading', ({ frameId }) => {
        if (frameId !== mainFrame) return
        remove()
        done()
      })
    })
    const aborted = new Promise<null>((done) => {
      if (stop?.aborted) done(null)
      stop?.addEventListener('abort', () => done(null), { once: true })
    })
    const navigation = main.send('Page.navigate', { url: address }).then(async ({ errorText }) => {
      if (!errorText) await stopped
      return errorText
    })
    const errorText = await Promise.race([navigation, aborted])
    if (errorText === null) await main.send('Page.stopLoading').catch(() => {})
    return errorText ? { ok: false, error: errorText.replace(/^net::/, '') } : { ok: true }
  }

  return {
    ...makeRenderPage(main),
    load,
    async title(frame) {
      if (frame === 'main') return makeRenderPage(main).run<string>('document.title')
      if (child && !child.gone) return makeRenderPage(child).run<string>('document.title')
      return makeRenderPage(main).run<string>('frames[0]?.document?.title ?? ""')
    },
    onReply: (run) => add(replies, run),
    onConsole: (run) => add(lines, run),
  }
}
