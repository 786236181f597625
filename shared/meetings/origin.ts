// What a meeting was started from: it decides where its transcript goes, and whom its record is tied to.
export type ArtifactOrigin =
  { kind: 'doc' | 'sheet' | 'slides' | 'draw' | 'design'; id: string; title: string } | { kind: 'desk'; nodeId: string; title: string }
export type MeetingOrigin =
  | { kind: 'standalone'; title: string }
  | { kind: 'chat'; channelId: string; title: string }
  | {
      kind: 'calendar'
      title: string
      blockId?: string | null
      seriesId?: string | null
      agenda?: string | null
      invitees?: readonly string[]
    }
  | ArtifactOrigin
