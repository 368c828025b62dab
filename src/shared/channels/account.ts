import type { AccountStatus } from '../account/status'
import { request, type Unbuilt } from './kinds'

export const requests = {
  'account-status': request<(fresh?: boolean) => AccountStatus>(),
  'account-send-code': request<Unbuilt>(),
  'account-verify': request<Unbuilt>(),
  'account-sign-out': request<Unbuilt>(),
  'accounts-kept': request<Unbuilt>(),
  'account-switch': request<Unbuilt>(),
  'account-add': request<Unbuilt>(),
  'account-forget': request<Unbuilt>(),
  'get-profile': request<Unbuilt>(),
  'set-profile': request<Unbuilt>(),
  'profile-photo-choose': request<Unbuilt>(),
  'profile-photo': request<Unbuilt>(),
}
