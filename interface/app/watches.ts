// What goes on by itself for as long as the page is open.
import '@/lib/media/drops'
import { watchSleep } from '@/lib/lock/sleep'
import { followBuilds } from '@/lib/new-build'
import { watchBackSwipes } from '@/router/back-swipe'
import { restWhenUntouched } from '@/theme/rest'
import { turnWheelSideways } from '@/theme/wheel'
import { tellDownloads } from '@/ui/shell/download-toasts'

turnWheelSideways()
watchBackSwipes()
restWhenUntouched()
followBuilds()
watchSleep()
void tellDownloads()
