import { appendFileSync } from 'node:fs'
import type { Reporter, TestCase } from 'vitest/node'

/**
 * Notes which tests failed first and then passed, and where: most are a race, and not always the test's own. Of those
 * that failed each time it tells at once, as a run that is stopped has no summary.
 */
export default class SecondTries implements Reporter {
  onTestCaseResult(test: TestCase) {
    const { state, errors = [] } = test.result()
    const tries = errors.map(({ message = '', stacks = [] }) => {
      const line = stacks.find(({ file }) => file === test.module.moduleId)?.line
      const place = `${test.module.relativeModuleId}${line ? `:${line}` : ''}`
      return `${place} > ${test.fullName}\n  ${message.split('\n')[0]}\n`
    })
    if (test.diagnostic()?.flaky) appendFileSync(process.env.VELMO_SECOND_TRIES!, tries[0] ?? '')
    else if (state === 'failed') console.log(tries.join(''))
  }
}
