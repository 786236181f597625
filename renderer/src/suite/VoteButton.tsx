import { useEffect } from 'react'
import { Button } from '../lib/kit/Button.tsx'
import { shownVotes, useFeatureVotes } from './featureVotes.ts'

/** Wishes for a product that is not ready yet. */
export function VoteButton({ feature, size = 'small' }: { feature: string; size?: 'small' | 'large' }) {
  const votes = useFeatureVotes()
  const isMine = votes.mine[feature] === true
  useEffect(() => void useFeatureVotes.getState().load(), [])
  const count = shownVotes(votes, feature)
  return (
    <Button
      small={size === 'small'}
      tone={isMine ? 'soft' : 'normal'}
      icon="arrow_upward"
      aria-pressed={isMine}
      aria-label={`Upvote (${count})`}
      data-tip={isMine ? 'You upvoted this. We will let you know when it is ready to test.' : 'Upvote to prioritise this'}
      onClick={(event) => {
        event.stopPropagation()
        void votes.toggle(feature)
      }}
    >
      {size === 'large' && (isMine ? 'Upvoted' : 'Upvote')} {count}
    </Button>
  )
}
