import { PeopleHomeView } from '../../people/index.ts'

export default () => <PeopleHomeView />
