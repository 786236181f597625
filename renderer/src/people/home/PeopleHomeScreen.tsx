import { PeopleHomeView } from './PeopleHomeView.tsx'

export default () => <PeopleHomeView />
