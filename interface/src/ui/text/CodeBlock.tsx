/*
 * Shows code under a header with its language and a copy button. The code sits in a side scroller,
 * so long lines needn't wrap. An empty `lang` shows the general word for code instead.
 */
import { useI18n } from '@/i18n/i18n'
import { copyPressed } from '@/lib/clipboard'
import { Icon } from '@/ui/kit/Icon'
import { Pressable } from '@/ui/kit/Pressable'
import { useGuardedTexts } from './guarded'
import { SideScroller } from './SideScroller'
import css from './text.module.css'

export function CodeBlock({ code, lang }: { code: string; lang: string }) {
  const { rich, chat } = useI18n().text
  // Guarded texts get no copy button at all, rather than a disabled one.
  const guarded = useGuardedTexts()
  return (
    <div className={css.codeBlock}>
      <div className={css.codeHead}>
        <span className={css.codeLang}>{lang || rich.code}</span>
        {!guarded && (
          <Pressable
            className={css.copy}
            hitSlop={8}
            accessibilityLabel={rich.copyCode}
            onPress={() => copyPressed(code, chat.copied)}
          >
            <Icon name="copy-outline" size={14} />
            {chat.copyAction}
          </Pressable>
        )}
      </div>
      <SideScroller>
        <pre>
          <code>{code}</code>
        </pre>
      </SideScroller>
    </div>
  )
}
