// The vault for passwords, as the core and the window know it.

export interface VaultMeta {
  exists: boolean
  iterations: number
  salt: string
  verifierIv: string
  verifierCiphertext: string
  createdAt?: number
  updatedAt?: number
}

/** Encrypted under the vault's key; both texts are base64. */
export interface Sealed {
  iv: string
  ciphertext: string
}

export interface VaultEntry extends Sealed {
  id: string
  title: string
  url: string | null
  username: string | null
  sortOrder: number
  createdAt: number
  updatedAt: number
}
export interface VaultEntryDraft extends Sealed {
  title: string
  url?: string | null
  username?: string | null
}
export type VaultEntryPatch = Partial<VaultEntryDraft>

/** What an entry's cipher text holds, as JSON. */
export interface VaultSecret {
  password?: string
  /** The base32 text that one-time codes are made from: upper case, without blanks. */
  totp?: string
  notes?: string
}

/** A way past typing the master password. */
export interface UnlockMethodInfo {
  id: string
  label: string
  detail: string
  available: boolean
  enrolled: boolean
  unavailableReason?: string
}
