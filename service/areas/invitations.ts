/*
 * Lets a signed-in person accept or decline an invitation by its id. Both routes fetch the record
 * through the same lookup, which ends the request unless the invitation exists and is meant for
 * the asking person, and then hand it to the school functions that do the work.
 */
import { type Context, Hono } from 'hono';
import { active, notFound, refuse, type Visit } from '../base/http.ts';
import type { Platform } from '../platform.ts';
import { accept, decline } from '../school/invitations.ts';

/** Places that a person is offered: nobody else answers for them. */
export function invitations(platform: Platform) {
  // refuse and notFound do not return, so both routes can use the result without checking it
  // again.
  const own = (c: Context<Visit>) => {
    const found = platform.invitations.get(c.req.param('id') ?? '');
    if (!found) {
      refuse(
        c,
        404,
        '这个邀请已经答复过，或者已经撤回。',
        'This invitation has been answered or withdrawn.',
      );
    }
    return found.user_id === c.var.person.id ? found : notFound(c);
  };

  return new Hono<Visit>()
    .use(active)
    .post('/:id/accept', (c) => {
      // Kept in a variable because its role is still needed for the reply after accept has run.
      const invitation = own(c);
      accept(platform, c.var.person, invitation);
      return c.json({ role: invitation.role });
    })
    .post('/:id/decline', (c) => {
      decline(platform, c.var.person, own(c));
      return c.json(true);
    });
}
