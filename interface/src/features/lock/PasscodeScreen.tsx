/*
 * Walks a person through turning the passcode on, or through its code to the options. One `stage`
 * decides which part is drawn; the parts only report back through `begin` and `manage`, and the
 * lock's own state can overrule the stage on any render.
 */
import { useState } from 'react'
import { useI18n } from '@/i18n/i18n'
import { useAppLock } from '@/lib/lock/lock'
import { PrimaryButton } from '@/ui/kit/PrimaryButton'
import { Screen } from '@/ui/kit/Screen'
import { Txt } from '@/ui/kit/Txt'
import { AskCode, NewCode } from './code-stages'
import { LockOptions } from './LockOptions'
import css from './PasscodeScreen.module.css'

/** `gate`: whoever wants to change the lock needs its code first. */
type PasscodeStage = 'intro' | 'gate' | 'manage' | 'new code'

const Intro = ({ onStart }: { onStart: () => void }) => {
  const { passcode } = useI18n().text
  return (
    <div className={css.intro}>
      <Txt tone="muted">{passcode.webLead}</Txt>
      <PrimaryButton icon="lock-closed-outline" label={passcode.enable} onPress={onStart} />
    </div>
  )
}

export function PasscodeScreen() {
  const { passcode } = useI18n().text
  const { enabled } = useAppLock()
  const [stage, setStage] = useState<PasscodeStage>(enabled ? 'gate' : 'intro')
  const [digits, setDigits] = useState(4)
  // Another tab may turn the lock on or off meanwhile.
  if (enabled && stage === 'intro') setStage('gate')
  // `new code` is missing here on purpose: a first code is chosen while the lock is still off. If
  // saving it fails, `manage` is called all the same and this line leads back to the intro.
  if (!enabled && (stage === 'gate' || stage === 'manage')) setStage('intro')

  const begin = () => setStage('new code')
  const manage = () => setStage('manage')
  return (
    <Screen title={passcode.title} narrow>
      {stage === 'intro' && <Intro onStart={begin} />}
      {stage === 'gate' && <AskCode onRight={manage} />}
      {stage === 'manage' && <LockOptions onChangeCode={begin} />}
      {stage === 'new code' && <NewCode digits={digits} onDigits={setDigits} onDone={manage} />}
    </Screen>
  )
}
