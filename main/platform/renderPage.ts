// A page of the second, unseen browser: takes HTML, gives PDF and pictures.
import type { Protocol } from 'devtools-protocol'
import type { PdfOptions, RenderOptions, RenderPage } from './contract.ts'
import type { Channel } from './pipe.ts'

const papers = { A4: { width: 8.27, height: 11.69 }, Letter: { width: 8.5, height: 11 } }

export async function evaluate<T>(channel: Channel, expression: string): Promise<T> {
  const { result, exceptionDetails } = await channel.send('Runtime.evaluate', { expression, awaitPromise: true, returnByValue: true })
  if (exceptionDetails) throw new Error(exceptionDetails.exception?.description?.split('\n')[0] ?? exceptionDetails.text)
  return result.value as T
}

export async function readStream(channel: Channel, handle: string): Promise<Buffer> {
  const parts: Buffer[] = []
  for (;;) {
    const part = await channel.send('IO.read', { handle, size: 2 ** 21 })
    parts.push(Buffer.from(part.data, part.base64Encoded ? 'base64' : 'utf8'))
    if (part.eof) break
  }
  await channel.send('IO.close', { handle })
  return Buffer.concat(parts)
}

export function makeRenderPage(channel: Channel): RenderPage {
  return {
    run: (script) => evaluate(channel, script),
    async pdf(options: PdfOptions) {
      const paper = typeof options.paper === 'object' ? options.paper : papers[options.paper ?? 'A4']
      const { top, right, bottom, left } = options.margins ?? {}
      const { stream = '' } = await channel.send('Page.printToPDF', {
        printBackground: options.background,
        landscape: options.landscape,
        preferCSSPageSize: options.preferPageRule,
        paperWidth: paper.width,
        paperHeight: paper.height,
        marginTop: top,
        marginRight: right,
        marginBottom: bottom,
        marginLeft: left,
        transferMode: 'ReturnAsStream',
      })
      return readStream(channel, stream)
    },
    async png(size) {
      const whole = size && { clip: { x: 0, y: 0, ...size, scale: 1 }, captureBeyondViewport: true }
      const { data } = await channel.send('Page.captureScreenshot', { format: 'png', ...whole })
      const png = Buffer.from(data, 'base64')
      return { png, width: png.readUInt32BE(16), height: png.readUInt32BE(20) }
    },
  }
}

export async function setSize(channel: Channel, size: RenderOptions['size'] = { width: 1280, height: 800 }): Promise<void> {
  const side = (length: number) => Math.min(8000, Math.max(16, Math.round(length)))
  const metrics: Protocol.Emulation.SetDeviceMetricsOverrideRequest = {
    width: side(size.width),
    height: side(size.height),
    deviceScaleFactor: 1,
    mobile: false,
  }
  await channel.send('Emulation.setDeviceMetricsOverride', metrics)
}

/** Fonts and pictures belong to the document; one that never comes must not hold it for ever. */
export const settled = `Promise.race([
  Promise.all([document.fonts.ready, ...[...document.images].map((image) => image.complete || new Promise((done) => { image.onload = image.onerror = done }))]),
  new Promise((done) => setTimeout(done, 10000)),
]).then(() => document.fonts.ready).then(() => true)`
