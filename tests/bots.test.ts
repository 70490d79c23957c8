import { afterAll, expect, test } from 'vitest'
import { closeApp, openApp } from './support/app'

afterAll(closeApp)

test('the demo’s bot shows what buttons and commands can do', async () => {
  const page = await openApp({ path: '/chats?chat=c-demobot' })
  page.setDefaultTimeout(6000)
  const press = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).click()
  const said = (words: string | RegExp) => page.locator('article').getByText(words).waitFor()
  const field = page.getByRole('main').locator('textarea')

  await press('Start')
  await press('🎲 Бросить кубик')
  await page
    .getByRole('dialog')
    .getByText(/Выпало [1-6]/)
    .waitFor()
  await page.keyboard.press('Escape')
  await press('👍 Нравится')
  await page.getByText('Спасибо! 👍').waitFor()
  await page.getByRole('button', { name: '❤️ Понравилось' }).waitFor()

  await field.pressSequentially('/k')
  await page.getByRole('button', { name: /^\/keyboard/ }).waitFor()
  await page.keyboard.press('Escape')
  await page.getByRole('button', { name: /^\/keyboard/ }).waitFor({ state: 'detached' })
  await field.pressSequentially('e')
  await press(/^\/keyboard/)
  await said('Выберите ответ')
  expect(await field.getAttribute('placeholder')).toBe('Да или нет?')
  await press('Позже')
  await said('Вы написали: «Позже»')
  expect(await page.getByRole('button', { name: 'Позже', exact: true }).count()).toBe(0)

  // What was being written gives way to a question, and comes back.
  await field.fill('Half a thought')
  await press('Спросить в поле ввода')
  expect(await field.inputValue()).toBe('@demobot кот')
  await press('КОТ')
  await said('КОТ')
  expect(await field.inputValue()).toBe('Half a thought')
  expect(page.errors).toEqual([])
})

test('one makes a bot, sets it up, and takes it into a group', async () => {
  const page = await openApp({ path: '/bots' })
  page.setDefaultTimeout(6000)
  const press = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).click()
  await page.getByPlaceholder('For example, Helper').fill('Weather')
  await page.getByPlaceholder('helper_bot').fill('@Weather_Bot ')
  await press('Create a bot')
  const token = await page.getByText(/^\d+:\w{35}$/).innerText()
  await press('Set up bot')

  await page.getByRole('heading', { name: 'Token' }).waitFor()
  const masked = `${token.split(':')[0]}:••••••••••••${token.slice(-4)}`
  expect(await page.getByRole('main', { name: '@weather_bot' }).innerText()).not.toContain(token)
  await page.getByText(masked, { exact: true }).waitFor()
  await page.getByLabel('Commands').fill('/Now – the weather\nhello world - no')
  await press('Save')
  await page.getByRole('dialog').getByText('hello world').waitFor()
  await page.keyboard.press('Escape')
  await page.getByLabel('Commands').fill('/Now – the weather\n\nweek')
  await press('Save')
  await expect.poll(() => page.getByLabel('Commands').inputValue()).toBe('now — the weather\nweek')
  expect(await page.getByRole('button', { name: 'Save' }).getAttribute('aria-disabled')).toBe('true')
  expect(await page.evaluate(() => JSON.stringify({ ...localStorage, ...sessionStorage }))).not.toContain(
    token,
  )

  await page.evaluate(() => history.pushState(null, '', '/members/c-family?filter=bot'))
  await page.reload()
  await page.getByPlaceholder(/Bot username/).fill('@DemoB')
  await press(/Демо-бот/)
  await page.getByRole('dialog').getByRole('button', { name: 'Add a bot' }).click()
  await page.getByText('Bot added').waitFor()
  expect(page.errors).toEqual([])
})
