/** Hearts that fly from where a moment was tapped twice to where its likes stand. */
export class FlyingHearts {
  flying = $state.raw<{ id: string; style: string }[]>([]);

  fly(body: HTMLElement, { clientX, clientY }: MouseEvent) {
    const home = body.getBoundingClientRect();
    // Where neither row is found, the body itself becomes the goal.
    const row = body.querySelector('.moment-likes') ?? body.querySelector('.moment-meta');
    const goal = row?.getBoundingClientRect() ?? home;
    const from = { x: clientX - home.left, y: clientY - home.top };
    const to = {
      x: goal.left - home.left + Math.min(18, goal.width / 2),
      y: goal.top - home.top + Math.min(18, goal.height / 2),
    };
    // The target is an offset from the start: from x 100 to x 18 makes -82px.
    const style = `left: ${from.x}px; top: ${from.y}px; --heart-target-x: ${to.x - from.x}px; --heart-target-y: ${to.y - from.y}px`;
    // A raw state reacts only to a new array, so a push would show nothing.
    this.flying = [...this.flying, { id: crypto.randomUUID(), style }];
  }

  land(id: string) {
    this.flying = this.flying.filter((heart) => heart.id !== id);
  }
}
