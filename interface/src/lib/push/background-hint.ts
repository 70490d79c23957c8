import { askConfirm } from '@/lib/dialogs'
import { deviceMaker, openAppSettings } from './system'

type Texts = {
  backgroundTitle: string
  backgroundHuawei: string
  backgroundOther: string
  backgroundOpen: string
}

/** Some phones end apps in the background, and with them incoming calls. A desktop app stays. */
export const backgroundHintNeeded = () => false

/** Tells how to let the app stay; `closed` runs whatever the person chooses. */
export function showBackgroundHint(texts: Texts, cancel: string, closed = () => {}) {
  const copy = /huawei|honor/i.test(deviceMaker()) ? texts.backgroundHuawei : texts.backgroundOther
  const open = () => {
    openAppSettings()
    closed()
  }
  askConfirm(texts.backgroundTitle, copy, { label: texts.backgroundOpen, onPress: open }, cancel, closed)
}

/** By itself, once a run, where it is needed. */
export function backgroundHintOnce(_texts: Texts, _cancel: string) {}
