import type { Host } from '../host'
import type { HouseBackend } from './backend'
import { fakeHouse } from './developmentHouse'
import { supabaseHouse } from './hostedHouse'

/** Neither implementation remembers anything, so one backend serves every account of the run. */
export function houseBackend({ env, account }: Pick<Host, 'env' | 'account'>): HouseBackend {
  const fake = account.fakeAccount()
  return fake ? fakeHouse(env.fakeServerFolder, fake.email, env.switches) : supabaseHouse(account)
}
