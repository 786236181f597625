// Keeps the public page of each published desk up to date, whatever the window shows. Nothing is drawn.
import { useEffect } from 'react'
import { usePublishedDesks } from './publishedDesks.ts'
import { publisherOf } from './publisher.ts'

function LiveDeskHost({ deskId }: { deskId: string }) {
  useEffect(() => publisherOf(deskId).run(), [deskId])
  return null
}

export default function LiveDeskHosts() {
  const deskIds = usePublishedDesks((state) => state.deskIds)
  return deskIds.map((deskId) => <LiveDeskHost key={deskId} deskId={deskId} />)
}
