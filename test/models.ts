/** Small models whose runs are known in advance. */

export const binding = `%agent: A(x)
%agent: B(x)
%var: 'AB' |A(x[1]), B(x[1])|
%var: 'freeA' |A(x[.])|
%plot: 'AB'
%plot: 'freeA'
'bind' A(x[.]), B(x[.]) <-> A(x[1]), B(x[1]) @ 0.01 , 1
%init: 100 A(x[.])
%init: 100 B(x[.])
`;

/**
 * No rule turns p back into u, so the first plot never falls and ends at 50 at most.
 */
export const catalyst = `%agent: K(s)
%agent: S(k, x{u p})
%plot: |S(x{p})|
%plot: |K(s[_])|
'dock'   K(s[.]), S(k[.], x{u}) -> K(s[1]), S(k[1], x{u}) @ 0.02
'modify' K(s[1]), S(k[1], x{u/p}) @ 1
'leave'  K(s[1/.]), S(k[1/.], x{p}) @ 10
%init: 10 K(s[.])
%init: 50 S(k[.], x{u})
`;

/**
 * A charge trades one atp for one adp, so their sum stays 30. At 0 atp the rate is 0 too.
 */
export const tokens = `%token: atp
%token: adp
%token: ph
%agent: P(x{u p})
%var: 'k' 0.01
%plot: |atp|
%plot: |adp|
%plot: |ph|
'charge'  P(x{u}) | 1 atp -> P(x{p}) | 1 adp @ 'k' * |atp|
'release' P(x{p/u}) | 1 ph @ 1
%init: 20 P(x{u})
%init: 30 atp
`;

/**
 * The rate follows the counter: 1, 2 and 3 for c at 0, 1 and 2. 'done' waits for 3.
 */
export const counters = `%agent: M(c{=0/+=3}, x{u p})
%plot: |M(c{>=2})|
%plot: |M(c{<=1})|
%plot: |M(c{=3}, x{p})|
'step' M(c{=v/+=1}) @ 1 + 'v'
'done' M(c{=3}, x{u/p}) @ 1
%init: 20 M(c{=0}, x{u})
`;

/**
 * The repeated alarm gives snapshots at 5, 10 and 15. From 14 on 'flip' has rate 0, so x{p} can
 * only fall.
 */
export const interventions = `%agent: A(x{u p})
%var: 'on' 1
%plot: |A(x{p})|
%plot: |A()|
'flip' A(x{u/p}) @ 'on'
'flop' A(x{p/u}) @ 1
%init: 100 A(x{u})
%mod: alarm 5 do $SNAPSHOT "snap"; repeat [true]
%mod: alarm 8 do $ADD 50 A(x{u});
%mod: alarm 14 do $UPDATE 'on' 0;
%mod: alarm 18 do $STOP "end";
`;
