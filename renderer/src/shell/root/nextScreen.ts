// Tells when the screen that one has gone to is drawn. While it loads, the one before still stands there.
const waiting: (() => void)[] = []
export const nextScreenShown = () => new Promise<void>((done) => waiting.push(done))

export function tellNextScreenShown(): void {
  for (const done of waiting.splice(0)) done()
}
