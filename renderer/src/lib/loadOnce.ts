// For `lazy`, which waits for a promise even when the file is there.

/** One that was loaded before is shown at once: otherwise its first picture is held back, and what is typed meanwhile is lost. */
export function loadOnce<Loaded>(begin: () => Promise<Loaded>) {
  let loaded: Loaded | undefined
  const load = async () => {
    loaded = await begin()
    return loaded
  }
  const now = (module: Loaded) => {
    // biome-ignore lint/suspicious/noThenProperty: a promise would answer only after the picture
    return { then: (take: (module: Loaded) => unknown) => take(module) } as Promise<Loaded>
  }
  return { load, loadForPicture: () => (loaded ? now(loaded) : load()) }
}
