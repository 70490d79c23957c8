// @vitest-environment jsdom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, it, vi } from 'vitest'
import { I18nProvider, loadStartLanguage } from '@/i18n/start'
import { askConfirm, notice } from '@/lib/dialogs'
import { passArea } from '@/lib/messenger/account-scope'
import { DialogHost } from './DialogHost'

it('drops a question about the account that was left, and keeps what there is to read', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  Object.assign(HTMLDialogElement.prototype, { showModal() {}, close() {} })
  await loadStartLanguage()
  const root = createRoot(document.createElement('div'))
  const open = () => [...document.querySelectorAll('[aria-modal]')].map(({ ariaLabel }) => ariaLabel)
  await act(async () =>
    root.render(
      <I18nProvider>
        <DialogHost />
      </I18nProvider>,
    ),
  )
  await act(async () => passArea('ann'))
  await act(async () => askConfirm('Delete?', '', { label: 'Yes' }))
  expect(open()).toEqual(['Delete?'])
  await act(async () => passArea('bob'))
  expect(open()).toEqual([])
  await act(async () => notice('Signed out'))
  await act(async () => passArea('ann'))
  expect(open()).toEqual(['Signed out'])
  await act(async () => root.unmount())
  passArea(null)
})
