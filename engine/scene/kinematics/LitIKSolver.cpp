/*
 * Finds the shifts and turns of a mechanism's joints that bring its goals' points to their
 * targets. The constructor copies the links into joints, parents first, turns goals and pinned
 * links into errors to be removed, and derives each link's movement from the poses. Solve then
 * repeats one round: errors and derivatives give a step, Move applies it within the limits, and a
 * step that doesn't help is taken back. Joint poses are working copies; the links get their
 * coordinates only at the end of Solve. Every change of a pose needs Place afterwards, since
 * errors and derivatives read m_moved.
 */
#include "engine/scene/kinematics/LitIKSolver.h"

#include "engine/scene/kinematics/LitIKSystem.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>
#include <unordered_map>

namespace {

// Relative to the mechanism's size: at a size of 200, a remaining error of 0.002 counts as
// reached.
constexpr double s_dPrecision = 1e-5;
constexpr int s_nMaxRounds = 60;
// A joint that may turn so far isn't limited.
constexpr double s_dFullTurn = 6.28318;

// Leaves out the fourth column, so it suits directions; points go through Move.
sglVec3d Turn(const sglMatrixd& matrix, const sglVec3d& vector) {
    return matrix.column(0) * vector.x + matrix.column(1) * vector.y + matrix.column(2) * vector.z;
}

sglVec3d Move(const sglMatrixd& matrix, const sglVec3d& point) {
    return Turn(matrix, point) + matrix.column(3);
}

sglMatrixd FromColumns(const sglVec3d& x, const sglVec3d& y, const sglVec3d& z) {
    sglMatrixd matrix;
    matrix.setColumn(0, x);
    matrix.setColumn(1, y);
    matrix.setColumn(2, z);
    return matrix;
}

// Takes over only the 3 x 3 part. For right-angled axes of length 1 this is the inverse rotation,
// and any translation is dropped.
sglMatrixd Transposed(const sglMatrixd& matrix) {
    sglMatrixd out;
    for (int c = 0; c < 3; ++c)
        for (int r = 0; r < 3; ++r)
            out[4 * c + r] = matrix[4 * r + c];
    return out;
}

// Right angles and lengths of 1 with the direction of x; the world's axes when there are none.
sglMatrixd Orthonormal(const sglMatrixd& matrix, bool leftHanded = false) {
    // The second column only fixes the plane; the returned one is rebuilt from z and x, so skewed
    // or scaled input still gives right angles.
    sglVec3d x = matrix.column(0), z = x.cross(matrix.column(1));
    if (x.normalize() < 1e-12 || z.normalize() < 1e-12) return {};
    return FromColumns(x, z.cross(x), leftHanded ? -z : z);
}

// The vector's direction is the axis, its length the angle.
sglMatrixd Rotation(const sglVec3d& vector) {
    const double angle = vector.length();
    if (angle == 0) return {};
    const sglVec3d axis = vector / angle;
    const double c = std::cos(angle), s = std::sin(angle);
    // Rodrigues' formula: the vector (0, 0, pi/2) takes (1, 0, 0) to (0, 1, 0).
    const auto turned = [&](const sglVec3d& v) {
        return v * c + axis.cross(v) * s + axis * (axis.dot(v) * (1 - c));
    };
    return FromColumns(turned({1, 0, 0}), turned({0, 1, 0}), turned({0, 0, 1}));
}

sglVec3d RotationVector(const sglMatrixd& m) {
    // Twice the sine and the cosine of half the angle decide between it and its opposite.
    const sglVec3d axis{m[6] - m[9], m[8] - m[2], m[1] - m[4]};
    // The axis above is 2 * sine long and the diagonal sums to 1 + 2 * cosine. A quarter turn
    // about Z gives (0, 0, 2), sine 1 and cosine 0, so the result is (0, 0, pi/2). The angle lies
    // between 0 and pi.
    const double sine = axis.length() / 2, cosine = (m[0] + m[5] + m[10] - 1) / 2;
    const double angle = std::atan2(sine, cosine);
    if (sine > 1e-9) return axis * (angle / (2 * sine));
    if (cosine > 0) return {};
    // Half a turn: the axis is the direction that the symmetric part stretches.
    int largest = 0;
    // At half a turn the matrix is twice the axis times itself, less the identity, so a column
    // plus its unit vector is a multiple of the axis. The largest diagonal element picks the
    // longest such column, which keeps the normalization away from zero.
    for (int i = 1; i < 3; ++i)
        if (m[5 * i] > m[5 * largest]) largest = i;
    sglVec3d direction = m.column(largest);
    direction[largest] += 1;
    return direction.normalized() * angle;
}

// Solves matrix * x = right for a symmetric, positive matrix; the solution takes the place of the
// right side.
void SolveCholesky(std::vector<double>& matrix, std::vector<double>& right) {
    // Only the lower triangle is read, and it is overwritten by the factor. With rows (4, 2), (2,
    // 5) and right side (8, 12) the factor is (2), (1, 2); going forward gives (4, 4), going back
    // (1, 2).
    const std::size_t n = right.size();
    for (std::size_t i = 0; i < n; ++i) {
        for (std::size_t j = 0; j <= i; ++j) {
            double sum = matrix[i * n + j];
            for (std::size_t k = 0; k < j; ++k)
                sum -= matrix[i * n + k] * matrix[j * n + k];
            matrix[i * n + j] = i == j ? std::sqrt(sum) : sum / matrix[j * n + j];
        }
        for (std::size_t k = 0; k < i; ++k)
            right[i] -= matrix[i * n + k] * right[k];
        right[i] /= matrix[i * n + i];
    }
    // Goes back through the transposed factor, hence the swapped indices. The index is unsigned,
    // so it is tested before it is decreased.
    for (std::size_t i = n; i-- > 0;) {
        for (std::size_t k = i + 1; k < n; ++k)
            right[i] -= matrix[k * n + i] * right[k];
        right[i] /= matrix[i * n + i];
    }
}

double Square(const std::vector<double>& vector) {
    return std::inner_product(vector.begin(), vector.end(), vector.begin(), 0.0);
}

// Turns about X, then Y, then Z, of axes whose coordinates are the matrix's columns.
sglVec3d TurnsOf(const sglMatrixd& axes) {
    const sglVec3d x = axes.column(0), y = axes.column(1), z = axes.column(2);
    // Rounding may push the value slightly beyond 1, where asin has no result.
    const double sine = std::clamp(-x.z, -1.0, 1.0);
    // With the middle turn at a right angle, the first and last turn about the same line and only
    // their combination is known. The first is set to 0 and the last takes it all.
    if (std::abs(sine) > 1 - 1e-12) return {0, std::asin(sine), std::atan2(-y.x, y.y)};
    return {std::atan2(y.z, z.z), std::asin(sine), std::atan2(x.y, x.x)};
}

// The inverse of TurnsOf: the rightmost factor, X, acts first.
sglMatrixd FromTurns(const sglVec3d& turns) {
    return Rotation({0, 0, turns.z}) * Rotation({0, turns.y, 0}) * Rotation({turns.x, 0, 0});
}

} // namespace

double LitIKSolver::Range::Hold(double value) const {
    return Limits() ? std::clamp(value, m_fMin, m_fMax) : value;
}

// The remainder lies within half a turn of the middle. For a range of 3 to 4 and an angle of -3 it
// is -6.5 + 2 pi, about -0.217, which gives 3.283.
double LitIKSolver::Range::CountTurns(double angle) const {
    const double middle = (m_fMin + m_fMax) / 2;
    return Limits() ? middle + std::remainder(angle - middle, 2 * std::numbers::pi) : angle;
}

sglVec3d LitIKSolver::Joint::GetTurnAxis(int axis) const {
    return m_axes.column((axis + 1) % 3).cross(m_axes.column((axis + 2) % 3));
}

LitIKSolver::LitIKSolver(CLitIKSystem& system) : m_system(system) {
    std::unordered_map<const CLitKineNode*, int> joints;
    for (const LitRef<CLitKineLink>& link : system.GetNodes()) {
        // Relies on parents being listed first. A link whose parent isn't found here hangs on the
        // base.
        const auto parent = joints.find(link->m_pParent);
        AddJoint(*link, parent == joints.end() ? -1 : parent->second);
        joints.emplace(link.get(), int(m_joints.size()) - 1);
    }
    std::vector<bool> held(m_joints.size());
    for (const LitRef<CLitKineGoal>& goal : system.GetGoals()) {
        const auto joint = joints.find(goal->GetLink());
        if (joint == joints.end()) continue;
        const bool pinned = goal->GetLink()->m_bPinned;
        held[joint->second] = pinned;
        AddGoal(joint->second, goal->GetStart(), goal->GetTarget(), pinned);
    }
    // A pinned link without a goal of its own gets one that keeps it at rest, in position and
    // direction. Those marked as held have one already.
    for (std::size_t i = 0; i < m_joints.size(); ++i) {
        const CLitKineLink& link = *m_joints[i].m_pLink;
        const sglMatrixf& rest = link.GetRest().GetFrame().GetMatrix();
        if (link.m_bPinned && !held[i]) AddGoal(int(i), rest, rest, true);
    }
    // The size depends on the goals, and the errors need both the size and the placed joints, so
    // this order matters.
    MeasureSize();
    Place();
}

void LitIKSolver::AddJoint(CLitKineLink& link, int parent) {
    const auto pivotOf = [](const CLitKineNode& node, bool leftHanded) {
        return sglMatrixd(GetJointPivot(node.GetGroup(), node.GetRest(), leftHanded).GetMatrix());
    };
    const CLitKineNode* const above =
        parent < 0 ? m_system.GetRootNode() : m_joints[parent].m_pLink;
    // Both sets of axes share the handedness of the upper side. Otherwise the matrix between them
    // would be a reflection, from which no turns can be read.
    const bool leftHanded = above && CLitFrame::IsMirrored(above->GetRest().GetFrame().GetMatrix());
    const sglMatrixd base = above ? pivotOf(*above, leftHanded) : sglMatrixd();

    Joint joint;
    joint.m_pLink = &link;
    joint.m_nParent = parent;
    joint.m_axes = Orthonormal(base, leftHanded);
    joint.m_linkAxes = Orthonormal(pivotOf(link, leftHanded), leftHanded);
    joint.m_pivot = sglVec3d(link.GetRest().FindAttachedFrame()->GetOrigin());
    // Starts from the coordinates of the last solution, not from rest.
    joint.m_pose = {link.m_shift, link.m_turn, link.m_fAngle};
    // Freedoms 0 to 2 are shifts along the axes, 3 to 5 turns about them. The joint isn't in the
    // list yet, so the list's size is its index.
    for (int freedom = 0; freedom < 6; ++freedom) {
        if (!link.m_bFree[freedom]) continue;
        m_free.push_back({int(m_joints.size()), freedom});
        joint.m_nRotations += freedom > 2;
    }
    for (int i = 0; i < 3; ++i)
        joint.m_restValues[i] = (joint.m_pivot - base.column(3)).dot(joint.m_axes.column(i));
    ReadValues(joint);
    m_joints.push_back(joint);
}

void LitIKSolver::ReadValues(Joint& joint) {
    const CLitKineLink& link = *joint.m_pLink;
    const sglVec3d turns = TurnsOf(Transposed(joint.m_axes) * joint.m_linkAxes);
    for (int i = 0; i < 3; ++i) {
        // The next axes in the circle x, y, z.
        const int j = (i + 1) % 3, k = (i + 2) % 3;
        const sglVec3d arm = joint.m_linkAxes.column(j);
        // A single turn is measured in its own plane and covers the whole circle, while the middle
        // one of three turns only reaches a quarter turn either way. For a link turned by a
        // quarter about Z, its X lies on the base's Y, and atan2(1, 0) gives pi/2.
        joint.m_restValues[3 + i] =
            joint.m_nRotations == 1
                ? std::atan2(arm.dot(joint.m_axes.column(k)), arm.dot(joint.m_axes.column(j)))
                : turns[i];
    }
    // The ranges keep their initial 1 to 0, which means no limit.
    if (!link.m_bBoundariesActive) return;
    for (int freedom = 0; freedom < 6; ++freedom) {
        const auto [least, most] = std::minmax(link.m_fMin[freedom], link.m_fMax[freedom]);
        if (freedom > 2 && most - least >= s_dFullTurn) continue;
        double& rest = joint.m_restValues[freedom];
        // The rest angle is first brought next to the range; a whole turn's difference would
        // otherwise widen it needlessly below. With limits 0 and 1 and a rest of 1.2, the range
        // becomes 0 to 1.2.
        if (freedom > 2) rest = Range{least, most}.CountTurns(rest);
        // Building a mechanism must not move it.
        joint.m_ranges[freedom] = {std::min(least, rest), std::max(most, rest)};
    }
}

void LitIKSolver::AddGoal(int joint, const sglMatrixf& start, const sglMatrixf& target,
                          bool turned) {
    const sglMatrixd from(start), to(target);
    // The turn leads from the start's direction to the target's, in world axes. Orthonormal takes
    // out scale and mirroring, so it is a pure rotation.
    m_goals.push_back({joint, from.column(3), to.column(3), turned,
                       Orthonormal(to) * Transposed(Orthonormal(from))});
}

void LitIKSolver::MeasureSize() {
    m_fSize = 0;
    for (const Goal& goal : m_goals) {
        // Only joints that can move count, as their distance to the goal's point is the lever of a
        // turn.
        for (int at = goal.m_nJoint; at >= 0; at = m_joints[at].m_nParent) {
            const auto& free = m_joints[at].m_pLink->m_bFree;
            if (std::find(free.begin(), free.end(), true) != free.end())
                m_fSize = std::max(m_fSize, goal.m_point.distance(m_joints[at].m_pivot));
        }
    }
    // The size is a divisor later. It would be zero if, say, every goal's point lay on its joints'
    // pivots.
    if (m_fSize < 1e-9) m_fSize = 1;
}

void LitIKSolver::Place() {
    for (Joint& joint : m_joints) {
        joint.m_moved = joint.m_pose.m_turn;
        // Makes the joint turn about its pivot and not the origin. With the pivot at (1, 0, 0) and
        // a quarter turn about Z, the translation is (1, 0, 0) - (0, 1, 0) = (1, -1, 0), which
        // brings the pivot back to itself. The parent's movement comes on top and is ready because
        // parents come first.
        joint.m_moved.setColumn(3, joint.m_pivot + Turn(joint.m_axes, joint.m_pose.m_shift) -
                                       Turn(joint.m_pose.m_turn, joint.m_pivot));
        if (joint.m_nParent >= 0) joint.m_moved = m_joints[joint.m_nParent].m_moved * joint.m_moved;
    }
}

std::vector<double> LitIKSolver::GetErrors() const {
    std::vector<double> errors;
    const auto append = [&errors](const sglVec3d& error) {
        errors.insert(errors.end(), {error.x, error.y, error.z});
    };
    for (const Goal& goal : m_goals) {
        const sglMatrixd& moved = m_joints[goal.m_nJoint].m_moved;
        append(goal.m_target - ::Move(moved, goal.m_point));
        // The turn still missing, as an arc on the circle of m_fSize, so that it can be weighed
        // against distances.
        if (goal.m_bTurned) append(RotationVector(goal.m_turn * Transposed(moved)) * m_fSize);
    }
    return errors;
}

// A row for each error, a column for each free coordinate.
std::vector<double> LitIKSolver::GetDerivatives(std::size_t rows) const {
    // The rows must follow the order of GetErrors: three for a goal's point, then three for its
    // turn if it has one. Columns of joints that aren't above the goal stay zero.
    std::vector<double> derivatives(rows * m_free.size());
    std::size_t row = 0;
    const auto put = [&](std::size_t first, std::size_t column, const sglVec3d& value) {
        for (int i = 0; i < 3; ++i)
            derivatives[(first + i) * m_free.size() + column] = value[i];
    };
    for (const Goal& goal : m_goals) {
        const sglVec3d point = ::Move(m_joints[goal.m_nJoint].m_moved, goal.m_point);
        std::vector<bool> moves(m_joints.size());
        for (int at = goal.m_nJoint; at >= 0; at = m_joints[at].m_nParent)
            moves[at] = true;
        for (std::size_t column = 0; column < m_free.size(); ++column) {
            const auto [at, freedom] = m_free[column];
            if (!moves[at]) continue;
            const Joint& joint = m_joints[at];
            const sglVec3d axis =
                freedom < 3 ? joint.m_axes.column(freedom) : joint.GetTurnAxis(freedom - 3);
            // The axes are fixed to the upper link, so they go along with the parent's movement
            // but not with the joint's own.
            const sglVec3d direction =
                joint.m_nParent < 0 ? axis : Turn(m_joints[joint.m_nParent].m_moved, axis);
            if (freedom < 3) {
                put(row, column, direction);
                continue;
            }
            const sglVec3d arm = point - ::Move(joint.m_moved, joint.m_pivot);
            // The unknown is an arc, angle times m_fSize, hence the division. For the turn below,
            // the size in the error cancels it.
            put(row, column, direction.cross(arm) / m_fSize);
            if (goal.m_bTurned) put(row + 3, column, direction);
        }
        row += goal.m_bTurned ? 6 : 3;
    }
    return derivatives;
}

// Whether the coordinate stands at a limit and would be pushed beyond it.
bool LitIKSolver::IsStopped(const Coordinate& coordinate, double direction) const {
    const Joint& joint = m_joints[coordinate.m_nJoint];
    const int freedom = coordinate.m_nFreedom;
    const Range& range = joint.m_ranges[freedom];
    // Turns of a joint with several axes depend on each other and can't be judged one by one;
    // HoldTurn limits them after the step.
    if (!range.Limits() || (freedom > 2 && joint.m_nRotations > 1)) return false;
    const double value = joint.m_restValues[freedom] +
                         (freedom < 3 ? joint.m_pose.m_shift[freedom] : joint.m_pose.m_fAngle);
    return direction > 0 ? value >= range.m_fMax - 1e-9 : value <= range.m_fMin + 1e-9;
}

void LitIKSolver::Move(const std::vector<double>& step) {
    std::vector<sglVec3d> turns(m_joints.size());
    for (std::size_t i = 0; i < m_free.size(); ++i) {
        const auto [at, freedom] = m_free[i];
        Joint& joint = m_joints[at];
        // Limits apply to the value including rest, while the pose holds the change since rest.
        // With a rest of 2, a range of 0 to 5 and a change of 4, the value 6 is held at 5 and the
        // change becomes 3.
        const auto hold = [&](double change) {
            const double rest = joint.m_restValues[freedom];
            return joint.m_ranges[freedom].Hold(rest + change) - rest;
        };
        if (freedom < 3) {
            double& shift = joint.m_pose.m_shift[freedom];
            shift = hold(shift + step[i]);
        } else if (joint.m_nRotations == 1) {
            joint.m_pose.m_fAngle = hold(joint.m_pose.m_fAngle + step[i] / m_fSize);
            // Built anew from the summed angle, which may exceed half a turn; a matrix alone
            // couldn't tell.
            joint.m_pose.m_turn = Rotation(joint.GetTurnAxis(freedom - 3) * joint.m_pose.m_fAngle);
        } else {
            turns[at] += joint.GetTurnAxis(freedom - 3) * (step[i] / m_fSize);
        }
    }
    for (std::size_t at = 0; at < m_joints.size(); ++at) {
        if (m_joints[at].m_nRotations < 2) continue;
        sglMatrixd& turn = m_joints[at].m_pose.m_turn;
        // The turns are about the base's axes, as in GetDerivatives, so the new rotation goes on
        // the left. Orthonormal stops rounding errors from piling up over the rounds.
        turn = Orthonormal(Rotation(turns[at]) * turn);
        HoldTurn(m_joints[at]);
    }
    Place();
}

// Holds a joint with several axes to its limits, one turn after the other.
void LitIKSolver::HoldTurn(Joint& joint) const {
    sglVec3d turns = TurnsOf(Transposed(joint.m_axes) * joint.m_pose.m_turn * joint.m_linkAxes);
    sglVec3d held = turns;
    for (int i = 0; i < 3; ++i) {
        if (!joint.m_pLink->m_bFree[3 + i]) continue;
        // Whole turns are settled before holding, so that an angle of the same direction inside
        // the range isn't taken for a violation. Axes that aren't free keep their turn.
        turns[i] = joint.m_ranges[3 + i].CountTurns(turns[i]);
        held[i] = joint.m_ranges[3 + i].Hold(turns[i]);
    }
    if (held == turns) return;
    // Undoes the change of axes by which the turns were read.
    joint.m_pose.m_turn = joint.m_axes * FromTurns(held) * Transposed(joint.m_linkAxes);
}

void LitIKSolver::PlaceLinks() const {
    for (const Joint& joint : m_joints) {
        // Starts from rest each time, so repeated calls don't add up.
        CLitLocation location = joint.m_pLink->GetRest();
        location.ApplyMatrix(sglMatrixf(joint.m_moved));
        joint.m_pLink->SetCurrent(location);
    }
}

void LitIKSolver::PlaceOnWay(double part) {
    for (Joint& joint : m_joints) {
        // This vector is the shortest way and at most half a turn long. A single axis takes its
        // counted angle instead: half of 4 radians is then 2, and not a way back through the other
        // side.
        sglVec3d turn = RotationVector(joint.m_pose.m_turn);
        for (int axis = 0; joint.m_nRotations == 1 && axis < 3; ++axis)
            if (joint.m_pLink->m_bFree[3 + axis])
                turn = joint.GetTurnAxis(axis) * joint.m_pose.m_fAngle;
        // Scales the solver's own poses, so a second call on the same solver would start from the
        // shortened way.
        joint.m_pose.m_shift *= part;
        joint.m_pose.m_turn = Rotation(turn * part);
    }
    Place();
    PlaceLinks();
}

bool LitIKSolver::Solve() {
    // Without goals or free coordinates the links stay untouched.
    if (m_goals.empty() || m_free.empty()) return false;
    const std::size_t count = m_free.size();
    std::vector<double> errors = GetErrors();
    double error = Square(errors), damping = 1e-3;
    for (int round = 0; round < s_nMaxRounds && std::sqrt(error) > s_dPrecision * m_fSize;
         ++round) {
        const std::vector<double> derivatives = GetDerivatives(errors.size());
        std::vector<double> slope(count);
        // The derivatives are of the points, not of the errors, so this product points to where
        // the error shrinks.
        for (std::size_t row = 0; row < errors.size(); ++row)
            for (std::size_t i = 0; i < count; ++i)
                slope[i] += derivatives[row * count + i] * errors[row];

        // Stopped coordinates are left out of the equations, so that the others make up for them.
        // If none is left, the limits allow no improvement.
        std::vector<std::size_t> moving;
        for (std::size_t i = 0; i < count; ++i)
            if (!IsStopped(m_free[i], slope[i])) moving.push_back(i);
        if (moving.empty()) break;

        const std::size_t n = moving.size();
        std::vector<double> matrix(n * n), change(n);
        for (std::size_t i = 0; i < n; ++i) {
            change[i] = slope[moving[i]];
            for (std::size_t j = 0; j <= i; ++j)
                for (std::size_t row = 0; row < errors.size(); ++row)
                    matrix[i * n + j] +=
                        derivatives[row * count + moving[i]] * derivatives[row * count + moving[j]];
            // Keeps the matrix positive even when several joints can do the same movement, as
            // SolveCholesky requires. A larger value makes the step shorter.
            matrix[i * n + i] += damping;
        }
        SolveCholesky(matrix, change);

        // Half a radian at most. A shift is as good however far it goes.
        double largest = 0;
        for (std::size_t i = 0; i < n; ++i)
            if (m_free[moving[i]].m_nFreedom > 2) largest = std::max(largest, std::abs(change[i]));
        // All changes shrink together, which keeps the direction. At a size of 100, a largest arc
        // of 200 gives 50 / 200 = 0.25.
        const double scale = largest > m_fSize / 2 ? m_fSize / 2 / largest : 1;
        std::vector<double> step(count);
        for (std::size_t i = 0; i < n; ++i)
            step[moving[i]] = change[i] * scale;

        std::vector<Pose> former;
        for (const Joint& joint : m_joints)
            former.push_back(joint.m_pose);
        Move(step);
        std::vector<double> newErrors = GetErrors();
        const double newError = Square(newErrors);
        if (newError < error) {
            // A gain of less than a millionth isn't worth another round, as when the target is out
            // of reach.
            const bool done = error - newError <= 1e-6 * error;
            errors = std::move(newErrors);
            error = newError;
            damping = std::max(damping / 4, 1e-6);
            if (done) break;
        } else {
            // The errors still belong to the former poses, so the next round repeats the step with
            // more damping. From the initial 1e-3, eight failures in a row pass 1e4 and end the
            // search.
            for (std::size_t i = 0; i < m_joints.size(); ++i)
                m_joints[i].m_pose = former[i];
            Place();
            damping *= 8;
            if (damping > 1e4) break;
        }
    }
    // The best pose found is kept even if the goals weren't reached; only the result tells.
    for (const Joint& joint : m_joints) {
        CLitKineLink& link = *joint.m_pLink;
        link.m_shift = joint.m_pose.m_shift;
        link.m_turn = joint.m_pose.m_turn;
        link.m_fAngle = joint.m_pose.m_fAngle;
    }
    PlaceLinks();
    return std::sqrt(error) <= s_dPrecision * m_fSize;
}
