// Keeps the sign-in details typed while an application was connected. The application stays connected whatever happens here.

export interface SignInDetails {
  appId: string
  title: string
  url: string
  username: string
  password: string
}
interface VaultItem {
  title: string
  url: string
  username?: string
  secret: { password: string }
}
export interface SignInKeeper {
  isUnlocked(): boolean | Promise<boolean>
  addEntry(item: VaultItem): Promise<{ id: string } | null | undefined>
  link(appId: string, entryId: string): Promise<unknown>
}

const failed = 'Could not write to the OmbrixVault — connected without sign-in details.'

/** What to tell the user; null when there was nothing to keep or all went well. */
export async function keepSignIn(details: SignInDetails, vault: SignInKeeper): Promise<string | null> {
  const { appId, title, url, password } = details
  const username = details.username.trim()
  if (!username && !password) return null
  try {
    if (!(await vault.isUnlocked())) return 'OmbrixVault is locked — connect saved, but the sign-in details were not stored.'
    const entry = await vault.addEntry({ title, url, ...(username && { username }), secret: { password } })
    if (!entry) return failed
    await vault.link(appId, entry.id)
    return null
  } catch {
    return failed
  }
}
