/**
 * A body that is written already. A large one takes the page several pictures to put into words; its editor does that in slices, and
 * the bytes go to the core as they are.
 */
export class ReadyBody {
  readonly bytes: Uint8Array<ArrayBuffer>
  constructor(bytes: Uint8Array<ArrayBuffer>) {
    this.bytes = bytes
  }
  read(): unknown {
    return JSON.parse(new TextDecoder().decode(this.bytes))
  }
}
/** For bodies that are put into words at one go: the core then has only to store them. */
export const readyBodyOf = (body: unknown): ReadyBody => new ReadyBody(new TextEncoder().encode(JSON.stringify(body)))
export const plainBody = (body: unknown): unknown => (body instanceof ReadyBody ? body.read() : body)
