import HomeScreen from './HomeScreen.tsx'

export default () => <HomeScreen surface="people" />
