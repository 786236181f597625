import { PeopleCard } from '../../people/index.ts'

export default () => <PeopleCard />
