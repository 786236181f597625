// The elements of this slide that the others have selected.
import { boxOf } from '../../../../shared/slides/arrange.ts'
import { OtherMark } from '../../editorKit/index.ts'
import { useLiveMarks } from '../../lib/documents/liveEditing.ts'
import { slideOf, useSlides, useSlidesSession } from './session.ts'

export function OthersElements({ scale }: { scale: number }) {
  const session = useSlidesSession()
  const others = useLiveMarks(session.people)
  const slide = useSlides(slideOf)
  return others.flatMap((person) => {
    if (!slide || person.place?.page !== slide.id) return []
    const { items } = person.place
    return slide.elements
      .filter(({ id }) => items.includes(id))
      .map((element) => <OtherMark key={`${person.id} ${element.id}`} person={person} box={boxOf(element)} scale={scale} />)
  })
}
