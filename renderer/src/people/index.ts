// People and organisations for other areas of the window.
export { PeopleHomeView } from './home/PeopleHomeView.tsx'
