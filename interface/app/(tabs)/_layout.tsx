import { TabScreens } from '@/router/tab-screens'

export default TabScreens
