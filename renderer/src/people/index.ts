// People and organisations for other areas of the window.
export { PeopleCard } from './home/PeopleCard.tsx'
